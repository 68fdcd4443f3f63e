import { expect, it } from 'vitest'
import type { HeskFile } from '../../src/model/records.ts'
import { emptyFolder, keepPicture, openNewFile, start, within } from './driver/index.ts'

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
  await within(30, () => app.has('Theme: Stage'))
  await app.press('Theme: Stage')
  await within(30, () => app.has('Paper'))
  await app.press('Paper')
  await app.press('Continue')
  await within(30, () => app.has('Save to'))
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

it('makes a countdown, a scoreboard, an announcement with a link and a quiz', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Kinds')
  const slideText = (index: number) => JSON.stringify(app.json<HeskFile>('**/files/Kinds.hesk').slides[index] ?? '')
  const write = async (field: string, words: string) => {
    await app.press(field)
    await app.key('Mod+a')
    await app.paste(words)
  }
  const add = async (kind: string, enter: () => Promise<void>) => {
    await app.press('Add slide')
    await within(20, () => app.has('Search'))
    await app.type(`${kind}\n`)
    await within(20, () => app.has('Details'))
    await enter()
    await within(40, () => app.run<boolean>(`!!document.querySelector('[aria-label=Preview][aria-busy=false] img')`))
    await keepPicture(app, kind)
    await app.key('Mod+Enter')
    await within(30, () => app.run<boolean>(`!document.querySelector('.MuiModal-root')`))
  }
  await add('countdown', () => write('Duration', '7:30'))
  await within(30, () => /\{timer\.[\w-]{36}\.display\}/.test(slideText(1)) && slideText(1).includes('07:30'))
  await add('scoreboard', () => write('Team 2', 'Owls'))
  await within(30, () => slideText(2).includes('Owls'))
  await add('announcement', async () => {
    await write('Title', 'Camp')
    await write('Call to action link', 'https://example.org/camp')
  })
  await within(30, () => slideText(3).includes('example.org/camp'))
  await add('trivia', async () => {
    await write('Question 1', 'Who built the ark?')
    await write('Option 1', 'Moses')
    await write('Option 2', 'Noah')
    await app.press('Option 2 is correct')
  })
  await within(30, () => slideText(4).includes('"correctOptionIds":["b"]'))
  await keepPicture(app, 'kinds')
  await app.quit()
})
