import { expect, it } from 'vitest'
import { listBindingItems, rankBindingSuggestions, searchBindingItems } from './bindingItems.ts'
import { Provider } from './Provider.ts'
import { valueOfSource } from './valueSources.ts'

const [desk, lights] = [new Provider({ id: 'desk', label: 'Desk' }), new Provider({ id: 'lights', label: 'Lights' })]
desk.setVariables([
  { id: 'level', name: 'Main level', value: 0 },
  { id: 'logo', name: 'Logo', value: '', shape: 'image', priority: 100 },
  { id: 'scene', name: 'Scene', value: 'Band', priority: 90 },
])
lights.setVariables([{ id: 'level', name: 'Level', value: 80 }])
const providers = new Map([desk, lights].map((provider) => [provider.id, provider]))
const items = listBindingItems(providers, 'text')
const names = (found: { name: string }[]) => found.map(({ name }) => name)

it('suggests and finds only what fits the slot, the best first', () => {
  expect(names(rankBindingSuggestions(items, 'text'))).toEqual(['Scene', 'Level', 'Main level'])
  expect(names(rankBindingSuggestions(items, 'text', { pageProviderIds: ['lights'] }, 1))).toEqual(['Level'])
  expect(names(searchBindingItems(items, 'lev', 'number'))).toEqual(['Level', 'Main level'])
  expect(names(searchBindingItems(items, 'desk l', 'image'))).toEqual(['Logo'])
})

it('fills a template, also with zero, and marks what is missing', () =>
  expect(valueOfSource(providers, { type: 'template', template: '{desk:level} / {desk:gone}' })).toBe('0 / --'))
