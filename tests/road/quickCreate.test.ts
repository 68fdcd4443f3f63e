import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/services/projectFolder/model/records.ts'
import { emptyFolder, start, within } from './driver/index.ts'

const song = `Morning Hymn

Verse 1
D        G
Awake my soul
And with the sun
Thy daily stage

Chorus
Praise God

Chorus`

it('makes themed slides of a pasted song and a pasted passage', async () => {
  const app = await start({ home: emptyFolder(), env: { HESK_BIBLE_ADDRESS: 'http://127.0.0.1:9' } })
  const saved = () => app.json<HeskFile>('**/Library/files/Morning Hymn.hesk')
  await within(20, () => app.has('Song'))
  await app.press('Song')
  await within(20, () => app.has('Chart'))
  await app.paste(song)
  await app.press('Theme: No theme')
  await within(30, () => app.has('Paper'))
  await app.press('Paper')
  await app.press('Continue')
  await within(10, () => app.has('Save to'))
  await app.key('Enter')
  await within(30, () => saved().slides.length === 4)
  expect(saved().slides.map(({ name, groupId }) => `${name}: ${groupId}`)).toEqual([
    'Verse 1 (1/2): verse',
    'Verse 1 (2/2): verse',
    'Chorus: chorus',
    'Chorus: chorus',
  ])
  expect(saved().song?.key).toBe('D')
  await within(20, () => app.has('Edit presentation'))
  await within(20, () => app.has('Theme: Paper'))
  await app.press('Edit presentation')
  await within(40, async () => (await app.slideTile(1)).brightness([100, 200, 200, 200]) > 0.8)

  await app.press('Add slide')
  await app.press('Add Scripture slide')
  await within(20, () => app.has('Passage'))
  await app.press('Passage')
  await app.paste('John 11:35 (KJV)\nJesus wept.')
  await app.key('Mod+Enter')
  await within(30, () => JSON.stringify(saved().slides[4] ?? '').includes('John 11:35 (KJV)'))
  await app.quit()
})
