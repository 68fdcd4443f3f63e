import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { strToU8, zipSync } from 'fflate'
import { expect, it, onTestFinished } from 'vitest'
import { startInTestFolder } from '../files/testFolders.ts'
import { unzip } from './unzip.ts'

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
