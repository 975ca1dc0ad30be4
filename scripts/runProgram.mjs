import { spawn } from 'node:child_process'

/** Runs a program with its output in this terminal. Throws an error if the program fails. */
export async function runProgram(program, args, options) {
  const child = spawn(program, args, { stdio: 'inherit', ...options })
  const status = await new Promise((resolve, reject) => child.on('error', reject).on('exit', resolve))
  if (status !== 0) throw new Error(`"${[program, ...args].join(' ')}" failed. What it says above tells why.`)
}
