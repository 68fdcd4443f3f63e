// The first thing that runs in a fresh clone: only Node's own modules may be imported here at the top.
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { prepare, root } from './prepare.mjs'

const [task, ...given] = process.argv.slice(2)

/** npm runs this in the project's folder: files named on the command line lie where the person stands. */
const asTyped = (argument) => {
  const path = resolve(process.env.INIT_CWD ?? process.cwd(), argument)
  return !argument.startsWith('-') && existsSync(path) ? path : argument
}

/** Looking at the pages' thousands of sources takes a while: the browser starts meanwhile, and the host opens no window before. */
function buildBeside() {
  const child = spawn(process.execPath, [join(root, 'scripts/build.mjs')], { stdio: ['ignore', 'inherit', 'inherit'] })
  process.once('exit', () => child.kill())
  const built = new Promise((resolve, reject) => {
    child.once('error', reject)
    child.once('exit', (code) => (code === 0 ? resolve() : reject(new Error('The pages could not be built.'))))
  })
  built.catch(() => {})
  return built
}

async function start() {
  // Taken over from a shell or a test, it would make slow pages, which every later start then uses.
  process.env.NODE_ENV = 'production'
  const { build, outdatedHalves } = await import('./build.mjs')
  if (outdatedHalves(['host']).length) await build()
  else globalThis.pagesAreBuilt = buildBeside()
  const host = join(root, '.build/host/main.js')
  process.argv.splice(1, process.argv.length, host, ...given.map(asTyped))
  // In this same process: one less to keep alive, to signal and to wait for.
  await import(new URL(`file://${host}`).href)
}

const tasks = {
  start,
  test: async () => (await import('./runTests.mjs')).runTests(),
}

if (!tasks[task]) {
  console.log('Use npm start or npm test.')
  process.exitCode = 1
} else {
  try {
    if (await prepare({ forTests: task === 'test' })) await tasks[task]()
    else process.exitCode = 1
  } catch (error) {
    console.error(error instanceof Error ? error.message : error)
    process.exitCode = 1
  }
}
