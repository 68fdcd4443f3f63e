import { readdirSync, readFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import { importProblems } from './importRules.mjs'
import { root } from './prepare.mjs'

const skipped = new Set(['node_modules', '.git', '.helpers', '.build', '.cache', 'test-results', 'package-lock.json'])
const textFile = /\.(tsx?|mjs|js|json|md|html|css|ya?ml|sh|proto)$|^[^.]+$/

/** What means nothing to whoever clones the project, or would break it. */
const foreign = [
  { pattern: /\bParts? \d{1,2}\.\d{1,3}\b/, name: 'a section of a specification' },
  { pattern: /^[<>]{7} /m, name: 'an unfinished merge' },
  { pattern: /\bthe spec(ification)?\b/i, name: 'a specification' },
  { pattern: /[/]work[/](main|shared|\.library)|[/]tmp[/]lead\b/, name: 'a path of one machine' },
]

function* listFiles(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (skipped.has(entry.name)) continue
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* listFiles(path)
    else if (entry.isFile() && textFile.test(entry.name)) yield path
  }
}

const foreignWords = (file, text) =>
  foreign.flatMap(({ pattern, name }) => {
    const line = text.split('\n').findIndex((words) => pattern.test(words))
    return line < 0 ? [] : [`${file}:${line + 1} holds ${name}`]
  })

const problems = []
for (const path of listFiles(root)) {
  const file = relative(root, path).split(sep).join('/')
  const text = readFileSync(path, 'utf8')
  problems.push(...foreignWords(file, text))
  if (/\.tsx?$/.test(file)) problems.push(...importProblems(file, text))
}
if (problems.length) {
  console.log(`${problems.join('\n')}\nWho may import whom: docs/architecture.md, section 2.`)
  process.exitCode = 1
}
