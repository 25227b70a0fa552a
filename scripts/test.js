import { installChromiumWhenMissing } from './chromium.js'
import { installPackages, runCommand } from './prepare.js'

installPackages()
await installChromiumWhenMissing()

const checks = [
  runCommand('npx', ['tsc', '--noEmit', '-p', '.']),
  runCommand('npx', ['biome', 'check']),
  runCommand(process.execPath, ['scripts/imports.js']),
]
if (checks.includes(false)) process.exit(1)

if (!runCommand('npx', ['vitest', 'run', ...process.argv.slice(2)])) process.exit(1)
