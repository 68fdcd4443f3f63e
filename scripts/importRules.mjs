import { posix } from 'node:path'

/**
 * Who may import whom: the table of docs/architecture.md as data. The first row whose folder holds a file decides.
 * `packages` refuses packages that would bring in what the folder must run without.
 */
const pure = ['src/layers', 'src/geometry', 'src/text', 'src/fills', 'src/motion', 'src/content', 'src/model']
const services = ['src/services', 'src/renderer', 'src/previews']
const output = ['src/presenting/output', 'src/presenting/pages']
/** From the bottom up: each imports only those before it. The last is the roof, which nobody imports. */
const areas = [
  'src/exports',
  'src/interchange',
  'src/account',
  'src/themes',
  'src/brands',
  'src/songs',
  'src/media',
  'src/packs',
  'src/website',
  'src/editor',
  'src/documents',
  'src/presenting',
  'src/playlists',
  'src/control',
  'src/audience',
  'src/home',
  'src/app',
]
/** Below the areas, from the bottom up. Their files are imported directly: an index would load them all at the start. */
const ground = ['src/hooks', 'src/ui', 'src/projects']
const belowStore = [...output, ...services, 'bridge', ...pure]

const react = /^(react|react-dom|@mui|@emotion|@tiptap\/react|@xyflow)(\/|$)/
const store = /^zustand(\/|$)/
const uiKitOrStore = /^(@mui|@emotion|zustand)(\/|$)/
const outsidePure = /^(node:|react|@mui|@emotion|zustand|pixi\.js|ws$|sharp$)/
const mayUseReact = (file) => file.endsWith('.tsx') || /^use[A-Z]/.test(posix.basename(file))

const rows = [
  { folders: pure, may: pure, refuses: () => outsidePure },
  { folders: ['bridge'], may: ['bridge', ...pure], refuses: () => outsidePure },
  {
    folders: ['host'],
    may: [
      'host',
      'bridge',
      ...pure,
      'src/services/projectFolder',
      'src/services/fonts/curatedFonts.ts',
      'scripts/findPrograms.mjs',
    ],
    refuses: () => react,
  },
  {
    folders: output,
    may: [...output, ...services, 'bridge', ...pure],
    refuses: () => uiKitOrStore,
  },
  {
    folders: services,
    may: [...services, 'bridge', ...pure],
    refuses: (file) => (mayUseReact(file) ? store : new RegExp(`${react.source}|${store.source}`)),
  },
  ...[...ground, ...areas].map((folder, index, floors) => ({
    folders: [folder],
    may: [...floors.slice(0, index + 1), ...belowStore],
    refuses: () => null,
  })),
]
const free = ['tests', 'scripts', 'src/main.ts']

const holds = (folders, file) => folders.some((folder) => file === folder || file.startsWith(`${folder}/`))
const isTest = (file) => /\.(test|bench)\.tsx?$/.test(file)
const areaOf = (file) => (holds(output, file) ? null : areas.find((area) => holds([area], file)))

const importPattern =
  /(?:^|[\s;}])(?:import|export)\s*(?:[\w*{}\s,$]+?from\s*)?['"]([^'"\n]+)['"]|\bimport\(\s*['"]([^'"\n]+)['"]/g
export const listImports = (text) => [...text.matchAll(importPattern)].map((match) => match[1] ?? match[2])

function problemOf(file, row, specifier) {
  if (!specifier.startsWith('.')) {
    const refused = row.refuses(file)
    return refused?.test(specifier) ? `may not use the package ${specifier}` : null
  }
  const target = posix.join(posix.dirname(file), specifier.replace(/\?.*$/, ''))
  if (!holds(row.may, target)) return `may not import ${target}`
  const [own, other] = [areaOf(file), areaOf(target)]
  if (own && other && own !== other && !/^(index\.tsx?|slots\.ts)$/.test(posix.basename(target)))
    return `must go through an index.ts of ${other}, not ${target}`
  return null
}

/** What is wrong with one file's imports; `file` is its path from the project's folder, with "/". */
export function importProblems(file, text) {
  if (holds(free, file) || isTest(file) || !/^(src|host|bridge)\//.test(file)) return []
  const row = rows.find(({ folders }) => holds(folders, file))
  if (!row) return [`${file}: its folder has no row in the import table (docs/architecture.md, section 2)`]
  return listImports(text)
    .map((specifier) => problemOf(file, row, specifier))
    .filter(Boolean)
    .map((problem) => `${file} ${problem}`)
}
