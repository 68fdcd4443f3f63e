import { expect, it } from 'vitest'
import { importProblems, listImports } from './importRules.mjs'

it.each([
  ['src/layers/layer.ts', '../fills/fill.ts', true],
  ['src/layers/layer.ts', '../hooks/useEditorStore.ts', false],
  ['src/layers/layer.ts', 'react', false],
  ['host/main.ts', '../src/services/projectFolder/versionedFileWriter.ts', true],
  ['host/main.ts', '../src/services/app/toastService.ts', false],
  ['src/renderer/engine/present.ts', '../../hooks/useEditorStore.ts', false],
  ['src/services/app/toastService.ts', 'react', false],
  ['src/services/app/useToasts.ts', 'react', true],
  ['src/presenting/output/page.tsx', '../../hooks/useEditorStore.ts', false],
  ['src/presenting/output/page.tsx', '@mui/material/Button', false],
  ['src/editor/canvas.tsx', '../interchange/psd/parse.ts', false],
  ['src/editor/canvas.tsx', '../interchange/index.ts', true],
  ['src/editor/canvas.tsx', '../presenting/output/payload.ts', true],
  ['src/editor/canvas.tsx', '../playlists/index.ts', false],
  ['src/playlists/Panel.tsx', '../editor/index.ts', true],
  ['src/home/Home.tsx', '../app/index.ts', false],
  ['src/app/root/fillSlots.ts', '../../editor/slots.ts', true],
  ['src/themes/Chip.tsx', '../ui/fields/NumberField.tsx', true],
  ['src/ui/fields/NumberField.tsx', '../../themes/index.ts', false],
  ['src/ui/fields/NumberField.tsx', '../../projects/files/title.ts', false],
  ['src/hooks/useEditorStore.ts', '../ui/slot.ts', false],
  ['src/misc/thing.ts', './other.ts', false],
])('%s importing %s is allowed: %s', (file, specifier, allowed) => {
  expect(importProblems(file, `import { a } from '${specifier}'`)).toHaveLength(allowed ? 0 : 1)
})

it('finds every form of import', () => {
  const text = `import a, { b } from './1'\nimport type { c } from './2'\nimport './3'
export * from './4'
import {
  d,
} from './5'
const page = () => import('./6')`
  expect(listImports(text)).toEqual(['./1', './2', './3', './4', './5', './6'])
})
