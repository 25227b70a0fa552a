import { installChromiumWhenMissing } from './chromium.js'
import { prepare, run } from './prepare.js'

prepare()
await installChromiumWhenMissing()
if (!run('npx', ['tsx', 'tests/bench/run.ts'])) process.exit(1)
