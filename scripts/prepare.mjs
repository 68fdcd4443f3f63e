import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findChromium, findFfmpeg, findProgram } from './findPrograms.mjs'

export const root = dirname(dirname(fileURLToPath(import.meta.url)))

const foldersAbove = (folder) => (dirname(folder) === folder ? [folder] : [folder, ...foldersAbove(dirname(folder))])
const readJson = (path) => {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return null
  }
}

/** What the lock file wants and the folder lacks or has in another version. Those of other platforms may be missing. */
export function outdatedPackages(wanted, versionIn) {
  return Object.entries(wanted)
    .filter(([path, entry]) => path && !entry.link && !entry.extraneous && versionIn(path) !== entry.version)
    .filter(([path, entry]) => !(entry.optional || entry.devOptional) || versionIn(path))
    .map(([path]) => path)
}

/** True when this folder, or one above it as with a worktree, holds every package of the lock file. */
export function packagesAreCurrent(folder = root) {
  const wanted = readJson(join(folder, 'package-lock.json'))?.packages ?? {}
  return foldersAbove(folder).some((place) => {
    // Asked of the packages themselves: npm does not always leave a list, and an interrupted install leaves holes.
    const versionIn = (path) => readJson(join(place, path, 'package.json'))?.version
    return existsSync(join(place, 'node_modules')) && !outdatedPackages(wanted, versionIn).length
  })
}

/** Changes whenever npm adds, removes or replaces a package, or was stopped on its way. */
export function packagesStamp(folder = root) {
  const changeOf = (path) => `${path} ${statSync(path, { throwIfNoEntry: false })?.mtimeMs}`
  const places = foldersAbove(folder)
    .map((place) => join(place, 'node_modules'))
    .filter((place) => existsSync(place))
  const inside = (place) => readdirSync(place).filter((name) => name.startsWith('@') || name === '.package-lock.json')
  const paths = places.flatMap((place) => [place, ...inside(place).map((name) => join(place, name))])
  return [join(folder, 'package-lock.json'), ...paths].map(changeOf).join('\n')
}

const stampFile = join(root, '.build/packages.stamp')
/** Asking every package takes a quarter of a second: only when something changed since they were all there. */
function packagesWereCurrent() {
  const stamp = packagesStamp()
  if (existsSync(stampFile) && readFileSync(stampFile, 'utf8') === stamp) return true
  if (!packagesAreCurrent()) return false
  mkdirSync(dirname(stampFile), { recursive: true })
  writeFileSync(stampFile, stamp)
  return true
}

/** Runs a program to its end, with its last lines in the error when it fails. */
function runToEnd(command, args, options = {}) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'], ...options })
    let tail = ''
    const keep = (data) => (tail = (tail + data).slice(-3000))
    child.stdout.on('data', keep)
    child.stderr.on('data', keep)
    child.on('error', reject)
    child.on('close', (code) => (code === 0 ? resolve() : reject(new Error(`${command} ended with ${code}:\n${tail}`))))
  })
}

async function step(words, work) {
  const startedAt = Date.now()
  console.log(`${words} …`)
  await work()
  console.log(`  done in ${Math.round((Date.now() - startedAt) / 1000)} s`)
}

async function preparePackages() {
  if (packagesWereCurrent()) return
  // npm itself is a script: started through Node it needs no shell, also on Windows.
  const npm = process.env.npm_execpath
  const [command, before] = npm ? [process.execPath, [npm]] : ['npm', []]
  const options = { shell: !npm && process.platform === 'win32' }
  await step('Installing packages (about a minute)', () =>
    runToEnd(command, [...before, 'ci', '--include=dev', '--no-audit', '--no-fund'], options),
  )
}

const programs = [
  {
    name: 'Chromium',
    find: findChromium,
    debian: 'chromium',
    use: 'shows every window',
    mac: '--cask chromium',
    windows: 'Google.Chrome',
  },
  {
    name: 'ffmpeg',
    find: findFfmpeg,
    debian: 'ffmpeg',
    use: 'reads and writes video',
    mac: 'ffmpeg',
    windows: 'Gyan.FFmpeg',
  },
]
/** Tests listen on a sound server of their own. The program itself needs none. */
const soundServer = {
  name: 'PulseAudio',
  find: () => findProgram(['pulseaudio']),
  debian: 'pulseaudio',
  use: 'lets the tests hear',
}

function howToInstall(program) {
  if (process.platform === 'darwin') return `brew install ${program.mac}`
  if (process.platform === 'win32') return `winget install ${program.windows}`
  return findProgram(['apt-get'])
    ? `sudo apt-get install ${program.debian}`
    : `your package manager (${program.debian})`
}

const mayInstall = () => process.getuid?.() === 0 && findProgram(['apt-get']) !== null

async function preparePrograms(forTests) {
  const wanted = forTests && process.platform === 'linux' ? [...programs, soundServer] : programs
  const missingPrograms = () => wanted.filter((program) => !program.find())
  const missing = missingPrograms()
  if (missing.length && mayInstall()) {
    const names = missing.map((program) => program.name).join(' and ')
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
    await step(`Installing ${names} (one to three minutes)`, async () => {
      await runToEnd('apt-get', ['update'], { env })
      await runToEnd('apt-get', ['install', '-y', '--no-install-recommends', ...missing.map((p) => p.debian)], { env })
    }).catch((error) => console.log(`  ${error.message}`))
  }
  for (const program of missingPrograms())
    console.log(`${program.name}, which ${program.use}, is missing: install it with ${howToInstall(program)}.`)
}

/** Everything that a fresh clone lacks. Answers whether the program can open. */
export async function prepare({ forTests = false } = {}) {
  await preparePackages()
  await preparePrograms(forTests)
  // Packages may lie in a folder above: their programs must be found without npm's help too.
  const bins = foldersAbove(root).map((folder) => join(folder, 'node_modules/.bin'))
  process.env.PATH = [...bins.filter((folder) => existsSync(folder)), process.env.PATH].join(delimiter)
  return findChromium() !== null
}
