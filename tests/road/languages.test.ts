import { expect, it } from 'vitest'
import { emptyFolder, openNewFile, start, within, writeWords } from './driver/index.ts'

it('translates a presentation from the bar, and goes back to its first language', async () => {
  const app = await start({ home: emptyFolder() })
  await openNewFile(app, 'Words')
  await writeWords(app, [200, 200, 1000, 200], 'Grace')
  await app.key('Escape')
  // In place of the service on the internet.
  await app.run(`(() => {
    const { fetch } = globalThis
    const answer = () => Response.json({ responseStatus: 200, responseData: { translatedText: 'Gracia' } })
    globalThis.fetch = async (address, ...more) =>
      String(address).includes('langpair=en%7Ces') ? answer() : fetch(address, ...more)
  })()`)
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
