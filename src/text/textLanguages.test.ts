import { expect, it } from 'vitest'
import { removeTextValueLanguage, setTextValueLanguage } from './textLanguages.ts'
import type { TextValue } from './textValue.ts'

const binding: TextValue = { binding: { providerId: 'clock', variableId: 'now' } }

it.each<[string, TextValue | undefined, boolean | undefined, unknown]>([
  ['a plain text', 'Grace', undefined, { literal: { values: { en: 'Grace', de: 'Gnade' } } }],
  ['no text', undefined, undefined, { literal: { values: { de: 'Gnade' } } }],
  ['an older literal', { literal: { en: 'Grace' } }, true, literal({ en: 'Grace', de: 'Gnade' }, { de: true })],
  ['a locked text', literal({ de: 'x' }, { de: true }), undefined, literal({ de: 'Gnade' }, { de: true })],
  ['a text to unlock', literal({ de: 'x' }, { de: true }), false, { literal: { values: { de: 'Gnade' } } }],
  ['a swatch', { swatchId: 's' }, undefined, { swatchId: 's', overrides: { values: { de: 'Gnade' } } }],
  ['what is filled from outside', binding, true, binding],
])('gives %s words in another language', (_name, value, lock, expected) => {
  const options = { primaryLanguage: 'en', ...(lock !== undefined && { lock }) }
  expect(setTextValueLanguage(value, 'de', 'Gnade', options)).toEqual(expected)
})

it.each<[TextValue, unknown]>([
  ['Grace', 'Grace'],
  [literal({ en: 'a', de: 'b' }, { de: true }), { literal: { values: { en: 'a' } } }],
  [{ swatchId: 's', overrides: { values: { de: 'b' }, locked: { de: true } } }, { swatchId: 's' }],
  [binding, binding],
])('takes a language out of %j', (value, expected) => {
  expect(removeTextValueLanguage(value, 'de')).toEqual(expected)
})

function literal(values: Record<string, string>, locked: Record<string, boolean>): TextValue {
  return { literal: { values, locked } }
}
