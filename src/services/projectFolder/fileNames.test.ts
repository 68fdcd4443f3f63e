import { expect, it } from 'vitest'
import { fileNameForName, fileNameInSameFolder, freeName, toProjectFolderName, toSlug } from './fileNames.ts'

it.each([
  ['Sunday: 9/11 "Hope"?', 'Sunday 9 11 Hope'],
  ['../../etc', 'etc'],
  ['..', 'Untitled'],
  ['CON', 'CON_'],
  ['nul.txt', 'nul_.txt'],
  ['Easter. ', 'Easter'],
  ['!!!', '!!!'],
  ['e\u0301', '\u00e9'],
  ['讃'.repeat(120), '讃'.repeat(66)],
])('gives %j the folder name %j, and keeps that one', (typed, folder) => {
  expect(toProjectFolderName(typed)).toBe(folder)
  expect(toProjectFolderName(folder)).toBe(folder)
})

it('names files and finds free names whatever the case', () => {
  expect(fileNameForName('Sermon.hesk')).toBe('Sermon.hesk')
  expect(fileNameInSameFolder('2024/May/Old.hesk', 'a/b')).toBe('2024/May/a b.hesk')
  expect(freeName('Sunday.hesk', ['sunday.hesk', 'SUNDAY (2).hesk'])).toBe('Sunday (3).hesk')
  expect(freeName('README', ['readme'])).toBe('README (2)')
  expect(toSlug('He is Risen!')).toBe('he-is-risen')
  expect(toSlug('!!!')).toBe('')
})
