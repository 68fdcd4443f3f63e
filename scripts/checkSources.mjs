import { readdirSync, readFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { importProblems } from './importRules.mjs'
import { root } from './prepare.mjs'

const skipped = new Set(['node_modules', '.git', '.worktrees', '.build', '.cache', 'test-results', 'package-lock.json'])
const textFile = /\.(tsx?|mjs|js|json|md|html|css|ya?ml|sh|proto)$|^[^.]+$/

function* listFiles(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (skipped.has(entry.name)) continue
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* listFiles(path)
    else if (entry.isFile() && textFile.test(entry.name)) yield path
  }
}

const problems = []
for (const path of listFiles(root)) {
  const file = relative(root, path).split(sep).join('/')
  const text = readFileSync(path, 'utf8')
  if (/^[<>]{7} /m.test(text)) problems.push(`${file} holds an unfinished merge`)
  if (/\.tsx?$/.test(file)) problems.push(...importProblems(file, text))
}
if (problems.length) {
  console.log(`${problems.join('\n')}\nWho may import whom: docs/architecture.md, section 2.`)
  process.exitCode = 1
}
