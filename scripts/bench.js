/*
 * Runs the benchmark after installing missing packages and Chromium; failure exits with 1.
 */
import { installChromiumWhenMissing } from './chromium.js'
import { installPackages, runCommand } from './prepare.js'

installPackages()
await installChromiumWhenMissing()
if (!runCommand('npx', ['tsx', 'tests/bench/run.ts'])) process.exit(1)
