import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { root } from './prepare.mjs'

const out = join(root, '.build')

/** What the pages are built from: a change elsewhere leaves them as they are. */
const pageSources = [
  'index.html',
  'public',
  'vite.config.ts',
  'src',
  'bridge',
  'package-lock.json',
  'scripts/build.mjs',
  'scripts/characterMaps.mjs',
  'scripts/firstFrame.mjs',
  'scripts/pageChunks.mjs',
  'scripts/pageScripts.mjs',
  'scripts/paperShaders.mjs',
  'scripts/shaderModules.mjs',
]
/** The host needs few of these: its build tells which. */
const hostSources = ['host', 'bridge', 'src', 'scripts']
const hostTools = ['package-lock.json', 'scripts/build.mjs']

function describe(path) {
  const stats = statSync(path, { throwIfNoEntry: false })
  return `${path} ${stats?.size} ${stats?.mtimeMs}`
}
function listFiles(path) {
  if (!statSync(path, { throwIfNoEntry: false })?.isDirectory()) return [path]
  return readdirSync(path, { withFileTypes: true }).flatMap((entry) => {
    const inside = join(path, entry.name)
    if (entry.isFile()) return entry.name.endsWith('.test.ts') ? [] : [inside]
    return listFiles(inside)
  })
}
const describeAll = (paths) => paths.flatMap((path) => listFiles(join(root, path))).map(describe)

const describePages = () => createHash('sha256').update(describeAll(pageSources).join('\n')).digest('hex')

const stampFile = (half) => join(out, `${half}.stamp`)
const readStamp = (half) => {
  try {
    return readFileSync(stampFile(half), 'utf8')
  } catch {
    return null
  }
}
const isCurrent = {
  pages: () => readStamp('pages') === describePages(),
  // Only what it was made of: the host is looked at before anything starts.
  host: () =>
    readStamp('host')
      ?.split('\n')
      .every((line) => line === describe(line.split(' ').slice(0, -2).join(' '))) ?? false,
}
export const outdatedHalves = (halves = Object.keys(isCurrent)) => halves.filter((half) => !isCurrent[half]())

/** The host's own programs: `main.ts`, and every `….process.ts` that it starts as a process or thread of its own. */
function hostEntries(folder = join(root, 'host')) {
  const entries = readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.name.endsWith('.process.ts'))
    .map((entry) => [basename(entry.name, '.ts'), join(entry.parentPath, entry.name)])
  return Object.fromEntries([['main', join(folder, 'main.ts')], ...entries])
}

/** Each answers its new stamp. What it holds was read before: a file saved during the build must count as a change. */
const builders = {
  async pages(vite) {
    const stamp = describePages()
    await vite.build({ root, configFile: join(root, 'vite.config.ts'), logLevel: 'warn' })
    return stamp
  },
  async host(vite) {
    const before = new Set(describeAll([...hostSources, ...hostTools]))
    const { output } = await vite.build({
      root,
      configFile: false,
      logLevel: 'warn',
      ssr: { external: true },
      build: {
        ssr: true,
        target: 'node20',
        minify: false,
        sourcemap: true,
        outDir: join(out, 'host'),
        emptyOutDir: false,
        rolldownOptions: { input: hostEntries(), output: { entryFileNames: '[name].js' } },
      },
    })
    const modules = output.flatMap(({ moduleIds = [] }) => moduleIds).filter((id) => existsSync(id))
    // Spelled as we do: on Windows the build's paths have other slashes, and every start would build anew.
    const paths = [...modules.map((id) => relative(root, id)), ...hostTools]
    const lines = paths.map((path) => describe(join(root, path)))
    return lines.map((line) => (before.has(line) ? line : `${line} changed`)).join('\n')
  },
}

const keptDays = 7

/** A program that still runs loads parts of its own build later on: old files stay for a while. */
function removeOldFiles(half) {
  const oldest = Date.now() - keptDays * 86_400_000
  for (const entry of readdirSync(join(out, half), { withFileTypes: true, recursive: true })) {
    const path = join(entry.parentPath, entry.name)
    if (entry.isFile() && statSync(path).mtimeMs < oldest) rmSync(path)
  }
}

export async function build(wanted = outdatedHalves()) {
  if (!wanted.length) return
  const startedAt = performance.now()
  console.log('Building what changed …')
  const vite = await import('vite')
  mkdirSync(out, { recursive: true })
  await Promise.all(
    wanted.map(async (half) => {
      rmSync(stampFile(half), { force: true })
      const stamp = await builders[half](vite)
      removeOldFiles(half)
      writeFileSync(stampFile(half), stamp)
    }),
  )
  console.log(`  done in ${((performance.now() - startedAt) / 1000).toFixed(1)} s`)
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await build(process.argv.includes('--all') ? Object.keys(builders) : undefined)
}
