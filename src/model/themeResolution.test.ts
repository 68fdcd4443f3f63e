import { expect, it } from 'vitest'
import { isDeliberateThemeOverride, resolveThemeForContent, type ThemeChoices } from './themeResolution.ts'

const all: ThemeChoices = {
  destinationThemeId: 'd',
  rendererThemeId: 'r',
  playlistItemThemeId: 'i',
  playlistThemeId: 'p',
  slide: { themeRef: { themeId: 's' } },
  file: { themeId: 'f' },
  globalActiveThemeId: 'g',
}
it.each([
  ['dripsfg', { themeId: 'd', source: 'destination' }, true],
  ['ripsfg', { themeId: 'r', source: 'renderer' }, true],
  ['ipsfg', { themeId: 'i', source: 'playlist-item' }, true],
  ['psfg', { themeId: 'p', source: 'playlist' }, true],
  ['sfg', { themeId: 's', source: 'slide' }, false],
  ['fg', { themeId: 'f', source: 'file' }, false],
  ['g', { themeId: 'g', source: 'global' }, false],
  ['', { themeId: null, source: 'program-default' }, false],
] as const)('with the themes "%s" takes the nearest', (existing, expected, isOverride) => {
  const found = resolveThemeForContent({ ...all, themeExists: (id) => existing.includes(id) })
  expect(found).toEqual(expected)
  expect(isDeliberateThemeOverride(found.source)).toBe(isOverride)
})
it('takes an empty text for no choice', () => {
  expect(resolveThemeForContent({ destinationThemeId: '', globalActiveThemeId: 'gone' }).themeId).toBe('gone')
})
