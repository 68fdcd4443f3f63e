import { expect, it, vi } from 'vitest'
import { matchRank, rankResults } from './rankResults.ts'
import type { PaletteProvider, PaletteResult } from '../../ui/palette/types.ts'
import { inGroupOrder } from './usePaletteSearch.ts'

vi.mock('./providers.ts', () => ({ paletteProviders: [] }))

it('ranks by how the query is found in the text', () => {
  const bestFirst = [
    'Grace',
    'grâce',
    'Grace Alone',
    'Amazing Grace',
    'Disgraced',
    'Great Rivers And Calm Evenings',
    'Go races',
    'Going round a clever hare',
  ]
  const ranks = bestFirst.map((text) => matchRank(text, 'Grace')!)
  expect(ranks).toEqual(ranks.toSorted((a, b) => a - b))
  expect(new Set(ranks).size).toBe(ranks.length)
  expect(matchRank('Grace', 'xyz')).toBeNull()
})

const result = (title: string, subtitle = ''): PaletteResult => ({
  id: title,
  providerId: 'p',
  title,
  subtitle,
  kind: 'project',
  actions: () => [],
})
it('prefers the name to the line below it, and then the alphabet', () => {
  const all = [result('Zion', 'Song'), result('Other', 'Zion'), result('Zion'), result('Song B'), result('Song A')]
  expect(rankResults(all, 'zion').map(({ title }) => title)).toEqual(['Zion', 'Zion', 'Other'])
  expect(rankResults(all, 'song').map(({ title }) => title)).toEqual(['Zion', 'Song A', 'Song B'])
})

it('brings the groups up whose keyword is typed', () => {
  const group = (id: string, ...keywords: string[]) => ({ provider: { id, keywords } as unknown as PaletteProvider })
  const groups = [group('media', 'picture'), group('library', 'song', 'project'), group('pp', 'pro')]
  const order = (query: string) => inGroupOrder(groups, query).map(({ provider }) => provider.id)
  expect([order(' '), order('Song'), order('pro')]).toEqual([
    ['media', 'library', 'pp'],
    ['library', 'media', 'pp'],
    ['library', 'pp', 'media'],
  ])
})
