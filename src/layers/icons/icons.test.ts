import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { builtInIconPack, iconSvgMarkup, searchIcons } from './icons.ts'

it('finds an icon by its name first, and tells the other word by which it found one', () => {
  expect(searchIcons('heart', 12)[0]).toEqual({ pack: builtInIconPack, name: 'heart', pathData: expect.any(String) })
  expect(searchIcons('Arrow-Right')[0]!.name).toBe('arrow-right')
  expect(searchIcons('home').find(({ name }) => name === 'house')?.matchedAlias).toBe('home')
  expect([searchIcons('heart zzzz'), searchIcons('  ', 3).length]).toEqual([[], 3])
})

it('draws the icons that it joins into one path as the set draws them', async () => {
  const inkOf = (svg: string) => sharp(Buffer.from(svg)).ensureAlpha().extractChannel(3).raw().toBuffer()
  const sample = searchIcons('', Infinity).filter((_icon, index) => index % 20 === 0)
  for (const { name } of sample) {
    const own = readFileSync(createRequire(import.meta.url).resolve(`lucide-static/icons/${name}.svg`), 'utf8')
    const [wanted, drawn] = await Promise.all([own, iconSvgMarkup(builtInIconPack, name)!].map(inkOf))
    expect(wanted!.filter((ink, at) => Math.abs(ink - drawn![at]!) > 128).length, name).toBe(0)
  }
})
