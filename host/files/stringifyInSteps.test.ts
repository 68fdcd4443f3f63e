import { expect, it } from 'vitest'
import { stripNullAttrsReplacer } from '../../src/services/projectFolder/versionedFileWriter.ts'
import { stringifyInSteps } from './stringifyInSteps.ts'

it('writes just what one call would', async () => {
  const leaf = { attrs: { a: null }, text: 'two\nlines "x"', list: [], record: {}, nothing: null }
  const nested = { attrs: { a: 1, b: null, c: { attrs: {} } }, 'k"ey': [leaf, [leaf, null], 1.5, 'é\u2028'] }
  const deep = { a: { b: { c: { d: { e: { f: [{ g: nested }, nested] } } } } } }
  for (const value of [leaf, nested, deep, { attrs: null }, { attrs: [null] }, [], {}, null, 'x', [[{ attrs: {} }]]])
    expect(await stringifyInSteps(value)).toBe(JSON.stringify(value, stripNullAttrsReplacer, 2))
})
