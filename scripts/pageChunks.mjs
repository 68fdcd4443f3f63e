import { join } from 'node:path'
import { root } from './prepare.mjs'

const at = (path) => join(root, path).replaceAll('\\', '/')
const [start, frame, routes, editor] = [
  'src/main.ts',
  'src/app/RootPage.tsx',
  'src/app/routes.ts',
  'src/app/EditorPage.tsx',
].map(at)

/** Everything that loads together with these modules, or later on because of them. */
function loadedBy(modules, infoOf, { andLater = false } = {}) {
  const found = new Set(modules)
  for (const id of found) {
    const info = infoOf(id)
    for (const next of info?.importedIds ?? []) found.add(next)
    for (const next of (andLater && info?.dynamicallyImportedIds) || []) found.add(next)
  }
  return found
}

/** What the editor is made of, each part free of those after it. */
const parts = {
  styles: /\/node_modules\/(?!@mui\/(icons-)?material|yjs|lib0)/,
  kit: /\/node_modules\/@mui\//,
  documents: /\/node_modules\//,
  services: /\/src\/(?!hooks|ui|projects|app|editor|presenting|content|interchange|home)|\/bridge\//,
  editor: /./,
}

/**
 * The first screen in a few files: asked for one by one, its modules' own files took longer than running them, and one
 * for all would be read by one thread alone.
 * What output windows need as well stays apart, since those must never load the editor.
 */
function sortModules(infoOf) {
  const outputs = infoOf(routes)?.dynamicallyImportedIds.filter((id) => id.includes('/src/presenting/pages/')) ?? []
  const forOutputs = loadedBy(outputs, infoOf, { andLater: true })
  const ofEditor = loadedBy([editor], infoOf)
  return [
    ['start', loadedBy([start], infoOf)],
    ['frame', loadedBy([frame], infoOf)],
    ['shared', new Set(Array.from(ofEditor).filter((id) => forOutputs.has(id)))],
    ...Object.entries(parts).map(([name, part]) => [name, new Set(Array.from(ofEditor).filter((id) => part.test(id)))]),
  ]
}

export function pageChunks() {
  let sorted
  return ['start', 'frame', 'shared', ...Object.keys(parts)].map((wanted, index) => ({
    priority: 10 - index,
    debugName: wanted,
    name(id, context) {
      sorted ??= sortModules((module) => context.getModuleInfo(module))
      return sorted.find(([, modules]) => modules.has(id))?.[0] === wanted ? wanted : null
    },
  }))
}
