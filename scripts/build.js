import { prepare, run } from './prepare.js'

prepare()
if (!run('npx', ['vite', 'build'])) process.exit(1)
