import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { strToU8, zipSync } from 'fflate'
import { expect, it, onTestFinished } from 'vitest'
import { startInTestFolder } from '../files/testFolders.ts'
import { listEntries, unzip } from './unzip.ts'

it('replaces a file only by a whole one', async () => {
  const folders = startInTestFolder()
  onTestFinished(() => folders.end())
  const [archive, folder] = [folders.at('home/pack.zip'), folders.at('home/pack')]
  mkdirSync(folder)
  writeFileSync(`${folder}/clip.mp4`, 'old')
  const bytes = Buffer.from(zipSync({ 'clip.mp4': strToU8('new frames') }, { level: 0 }))

  const torn = Buffer.from(bytes)
  torn.write('x', torn.indexOf('new frames'))
  writeFileSync(archive, torn)
  await expect(unzip(archive, folder, () => {})).rejects.toThrow('"clip.mp4" is damaged')
  expect(readFileSync(`${folder}/clip.mp4`, 'utf8')).toBe('old')

  writeFileSync(archive, bytes)
  await unzip(archive, folder, () => {})
  expect(readFileSync(`${folder}/clip.mp4`, 'utf8')).toBe('new frames')
  expect(readdirSync(folder)).toEqual(['clip.mp4'])
})

it('reads names that a Mac wrote in UTF-8 without saying so', async () => {
  const folders = startInTestFolder()
  onTestFinished(() => folders.end())
  const archive = folders.at('home/mac.zip')
  const bytes = Buffer.from(zipSync({ 'Пасха/Möwe.jpg': strToU8('picture') }, { level: 0 }))
  const saysUtf8 = 0x08
  for (const [header, flags] of [
    ['PK\u0001\u0002', 9],
    ['PK\u0003\u0004', 7],
  ] as const)
    bytes[bytes.indexOf(header) + flags]! &= ~saysUtf8
  writeFileSync(archive, bytes)
  expect(await listEntries(archive)).toEqual(['Пасха/Möwe.jpg'])
})
