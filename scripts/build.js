/*
 * Builds the page with Vite after installing missing packages; failure exits with 1.
 */
import { installPackages, runCommand } from './prepare.js'

installPackages()
if (!runCommand('npx', ['vite', 'build'])) process.exit(1)
