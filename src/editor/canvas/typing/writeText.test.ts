import { expect, it } from 'vitest'
import { createTextLayer } from '../../../layers/factories.ts'
import { buildStructuredText } from '../../../text/structuredText.ts'
import type { TextValue } from '../../../text/textValue.ts'
import { typedPatch } from './writeText.ts'

const type = (content: TextValue, active: string) => {
  const layer = createTextLayer(0, 0, content)
  const structuredText = buildStructuredText('Hello')
  return typedPatch({ ...layer, text: { ...layer.text!, structuredText } }, 'Hi', { active, primary: 'en' })
}

it.each<[string, TextValue, string, unknown]>([
  ['plain words', 'Hello', 'en', 'Hi'],
  [
    'the first language',
    { literal: { en: 'Hello', es: 'Hola' } },
    'en',
    { literal: { values: { en: 'Hi', es: 'Hola' } } },
  ],
  [
    'a translation, which is locked then',
    { literal: { values: { en: 'Hello' }, locked: { de: true } } },
    'es',
    { literal: { values: { en: 'Hello', es: 'Hi' }, locked: { de: true, es: true } } },
  ],
])('typing writes %s', (_name, content, active, expected) => {
  const { text } = type(content, active)!
  expect(text!.content).toEqual(expected)
  expect(text!.structuredText!.content).toBe(active === 'en' ? 'Hi' : 'Hello')
})

it('leaves words alone that come from elsewhere, and names that somebody gave', () => {
  expect(type({ variable: 'name', fallback: { en: 'Hello' } }, 'en')).toBeNull()
  const layer = { ...createTextLayer(0, 0, 'Hello'), name: 'Title' }
  expect(typedPatch(layer, 'Hi', { active: 'en', primary: 'en' })).not.toHaveProperty('name')
})
