// Runs tests on the newest version of Node, which many users have: all unit tests, and the journey to a first game.
import { resolve } from 'node:path'
import { installApart } from './packages.mjs'
import { count, finish, run, test } from './testRun.mjs'

const VERSION = '26.15.1'
const DIGESTS = {
  x64: 'sha512-82fwYN3CqtVzekJVN9X42nvUc15qwR7kfgT0+njmxH/edUbwyqicOE+8pZ0CMxFqb1lZRi6kUjpoN7JQ5fkmLQ==',
  arm64: 'sha512-NK7EaNKQmgpHGI3bk48eZsXdgLUlg5Bj3kFw0xZqdDcNnZqlIZzcmUeR9NmMTIanFSIpVzrcTi9zOzfdFoyxFQ==',
}

const name = `node-linux-${process.arch}`
await installApart('dist/newest', { [name]: { version: VERSION, integrity: DIGESTS[process.arch] } })
const program = resolve(`dist/newest/node_modules/${name}/bin/node`)
const node = { command: [program], env: process.env, toPath: (path) => path }

// Arguments are passed on to Vitest, such as a part of a file's name.
const chosen = process.argv.slice(2)
if (!(await run(['scripts/build.mjs'], node))) count(false)
else if (chosen.length > 0) await test(chosen, node)
else await Promise.all([test(['--project', 'unit', '--maxWorkers=75%'], node), test(['--project', 'journeys', 'firstGame'], node)])
finish()
