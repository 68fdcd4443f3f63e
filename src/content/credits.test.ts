import { expect, it } from 'vitest'
import { buildSongCredit, rollUpCredits } from './credits.ts'

it('names each source of a slide and its layers once, with all that is known of it', () => {
  const song = buildSongCredit({ title: 'Morning', ccli: '12', author: 'Ann' })!
  const photo = { kind: 'image', required: false, holder: 'Bo', source: { provider: 'stock', id: '12' } }
  const layers = [{ credits: [{ ...song, holder: 'Other', notice: '© 2020' }, photo] }, {}]
  const slide = { credits: [{ ...song, required: false }], variants: { wide: { layers }, tall: { layers } } }
  expect(rollUpCredits(slide)).toEqual([{ ...song, required: true, notice: '© 2020' }, photo])
})
