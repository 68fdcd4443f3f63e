import { spawnSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { build } from './build.mjs'
import { prepare, root } from './prepare.mjs'

const wanted = process.argv.slice(2)

/** Every `….bench.ts`: those made of Vitest's `bench` run there, the others as scripts that print their figures. */
const files = ['bridge', 'host', 'src', 'tests'].flatMap((folder) =>
  readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.name.endsWith('.bench.ts'))
    .map((entry) => relative(root, join(entry.parentPath, entry.name)))
    .filter((file) => !wanted.length || wanted.some((name) => file.includes(name))),
)

await prepare()
await build()
// One after the other: side by side they would measure each other.
for (const file of files.toSorted()) {
  const usesVitest = /from 'vitest'/.test(readFileSync(join(root, file), 'utf8'))
  const command = usesVitest
    ? `vitest bench --run --project unit ${file}`
    : `tsx --import ./scripts/fileAddresses.mjs ${file}`
  console.log(`\n${file}`)
  const { status } = spawnSync(command, { cwd: root, shell: true, stdio: 'inherit' })
  if (status !== 0) process.exitCode = 1
}
