import { keepPicture } from './driver/designing.ts'

import { pressAll, shows } from './driver/liveShow.ts'

import { expect, it } from 'vitest'
import { emptyFolder, openNewFile, start, within, writeWords, type Program } from './driver/index.ts'

/** In place of the service on the internet. */
const standIn = (app: Program) =>
  app.run(`(() => {
    const { fetch } = globalThis
    const words = (address) => new URL(address).searchParams.get('q').replace(/grace/i, 'Gracia')
    const answer = (address) => Response.json({ responseStatus: 200, responseData: { translatedText: words(address) } })
    globalThis.fetch = async (address, ...more) =>
      String(address).includes('langpair=en%7Ces') ? answer(address) : fetch(address, ...more)
  })()`)

it('translates a presentation from the bar, and goes back to its first language', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Words')
  await writeWords(app, [200, 200, 1000, 200], 'Grace')
  await app.key('Escape')
  await standIn(app)
  await app.press('Language: English')
  await app.press('Spanish Español')
  await within(30, () => app.has('Language: Spanish'))
  await within(30, () => JSON.stringify(app.json('**/files/Words.hesk')).includes('Gracia'))
  await app.press('Language: Spanish')
  await app.press('English')
  await within(30, () => app.has('Language: English'))
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

it('translates a song with its chords, and goes back to its first language', async () => {
  const app = await start({ home: emptyFolder() })
  await within(30, () => app.has('Untitled'))
  await app.resize(1440, 900)
  await pressAll(app, 'Song')
  await within(60, () => app.has('Theme: Stage')).finally(() => keepPicture(app, 'new-song'))
  await app.paste('Hymn\n\nVerse 1\n[G]Amazing grace, how [C]sweet\nI once was lost')
  await pressAll(app, 'Continue')
  await within(20, () => app.has('Save to'))
  await app.key('Enter')
  await within(30, () => app.has('Song text'))
  await standIn(app)
  await pressAll(app, 'Language: English', 'Spanish Español')
  await shows(app, 'The Spanish translation')
  await shows(app, 'Gracia')
  await keepPicture(app, 'translated-song')
  await pressAll(app, 'Show the original')
  await within(30, () => app.has('Song text'))
  await app.quit()
})

it('translates a document, and saves the translation beside its own words', async () => {
  const app = await start({ home: emptyFolder() })
  await within(30, () => app.has('Untitled'))
  await pressAll(app, 'Edit', 'New Document')
  await within(30, () => app.has('Kind of file'))
  await app.type('Sermon\n')
  await within(30, () => app.run<boolean>('document.activeElement.ariaLabel === "Document text"'))
  await app.type('By grace alone')
  await standIn(app)
  await pressAll(app, 'Language: English', 'Spanish Español')
  await shows(app, 'By Gracia alone').finally(() => keepPicture(app, 'translated-document'))
  await within(30, () => /By grace alone.*By Gracia alone/.test(JSON.stringify(app.json('**/files/Sermon.hesk'))))
  await pressAll(app, 'Language: Spanish', 'English')
  await shows(app, 'By grace alone')
  await app.quit()
})
