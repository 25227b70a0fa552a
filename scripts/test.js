import { installChromiumWhenMissing } from './chromium.js'
import { prepare, run } from './prepare.js'

prepare()
await installChromiumWhenMissing()

const checks = [
  run('npx', ['tsc', '--noEmit', '-p', '.']),
  run('npx', ['biome', 'check']),
  run(process.execPath, ['scripts/imports.js']),
]
if (checks.includes(false)) process.exit(1)

if (!run('npx', ['vitest', 'run', ...process.argv.slice(2)])) process.exit(1)
