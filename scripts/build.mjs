import { createHash } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { root } from './prepare.mjs'

const out = join(root, '.build')

/** What each half is built from: a change elsewhere leaves it as it is. */
const halves = {
  pages: [
    'index.html',
    'public',
    'vite.config.ts',
    'src',
    'bridge',
    'package-lock.json',
    'scripts/build.mjs',
    'scripts/firstFrame.mjs',
    'scripts/pageChunks.mjs',
    'scripts/pageScripts.mjs',
    'scripts/paperShaders.mjs',
    'scripts/shaderModules.mjs',
  ],
  host: ['host', 'bridge', 'src', 'package-lock.json', 'scripts/build.mjs'],
}

function listFiles(path) {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (!stats) return []
  if (!stats.isDirectory()) return path.endsWith('.test.ts') ? [] : [`${path} ${stats.size} ${stats.mtimeMs}`]
  return readdirSync(path).flatMap((name) => listFiles(join(path, name)))
}
const stampOf = (half, list = listFiles) =>
  createHash('sha256')
    .update(halves[half].flatMap((path) => list(join(root, path))).join('\n'))
    .digest('hex')
const stampFile = (half) => join(out, `${half}.stamp`)
const readStamp = (half) => {
  try {
    return readFileSync(stampFile(half), 'utf8')
  } catch {
    return null
  }
}

export function outdatedHalves() {
  // Both halves are made of the same folders: each is listed once.
  const listed = new Map()
  const list = (path) => {
    if (!listed.has(path)) listed.set(path, listFiles(path))
    return listed.get(path)
  }
  return Object.keys(halves).filter((half) => readStamp(half) !== stampOf(half, list))
}

/** The host's own programs: `main.ts`, and every `….process.ts` that it starts as a process or thread of its own. */
function hostEntries(folder = join(root, 'host')) {
  const entries = readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.name.endsWith('.process.ts'))
    .map((entry) => [basename(entry.name, '.ts'), join(entry.parentPath, entry.name)])
  return Object.fromEntries([['main', join(folder, 'main.ts')], ...entries])
}

const builders = {
  pages: (vite) => vite.build({ root, configFile: join(root, 'vite.config.ts'), logLevel: 'warn' }),
  host: (vite) =>
    vite.build({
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
    }),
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
      // Taken before: a file saved during the build must count as a change.
      const stamp = stampOf(half)
      rmSync(stampFile(half), { force: true })
      await builders[half](vite)
      removeOldFiles(half)
      writeFileSync(stampFile(half), stamp)
    }),
  )
  console.log(`  done in ${((performance.now() - startedAt) / 1000).toFixed(1)} s`)
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await build(process.argv.includes('--all') ? Object.keys(halves) : undefined)
}
