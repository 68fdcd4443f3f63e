import { spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { root } from './prepare.mjs'

/** All quick checks of the code, side by side: together they take as long as the slowest. */
export const checks = {
  types: 'tsc --noEmit -p . --incremental --tsBuildInfoFile .cache/types.tsbuildinfo',
  lint: 'oxlint --type-aware',
  format: 'oxfmt --check .',
  imports: 'node scripts/checkSources.mjs',
  unused: 'knip --include files,dependencies --no-config-hints',
}

/** Runs a command line and collects what it prints. */
export function collect(command, { env = process.env, onStart = () => {} } = {}) {
  return new Promise((resolve) => {
    // A group of its own, so that a run that hangs can be ended with everything it started.
    const child = spawn(command, { cwd: root, shell: true, env, detached: process.platform !== 'win32' })
    onStart(child)
    let output = ''
    child.stdout.on('data', (data) => (output += data))
    child.stderr.on('data', (data) => (output += data))
    child.on('close', (code) => resolve({ ok: code === 0, output }))
  })
}

export async function runChecks() {
  const results = await Promise.all(
    Object.entries(checks).map(async ([name, command]) => ({ name, ...(await collect(command)) })),
  )
  const failed = results.filter((result) => !result.ok)
  return {
    passed: results.length - failed.length,
    failed: failed.length,
    output: failed.map(({ name, output }) => `--- ${name}\n${output.trim()}`).join('\n'),
  }
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const { failed, output } = await runChecks()
  console.log(failed ? output : 'types, lint, format, imports and packages are fine')
  process.exitCode = failed ? 1 : 0
}
