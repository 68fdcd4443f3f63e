import { join } from 'node:path'
import { expect, it } from 'vitest'
import { createDefaultTextLayer } from '../../src/content/layouts/defaultLayers.ts'
import { measure } from '../../src/content/pour/engineFixture.ts'
import { buildLyricsContentSource, stampSongLines } from '../../src/content/projection/lyricsSource.ts'
import { projectContent } from '../../src/content/projection/projectContent.ts'
import type { HeskSlide } from '../../src/model/records.ts'
import { dialogsGone, emptyFolder, putInLibrary, start, within } from './driver/index.ts'

/** A song whose slides were laid out from its words, in a theme that this library doesn't have. */
function projectedSong(): object[] {
  const canvasSize = { width: 1920, height: 1080 }
  const box = { x: 200, y: 300, width: 1500, height: 480, zIndex: 1 }
  const words = createDefaultTextLayer({ name: 'Words', roleId: 'body', content: '', fontSize: 80, ...box })
  const template = {
    slideId: 't',
    themeId: 'gone',
    themeVersion: '1',
    backgroundColor: '#000000',
    canvasSize,
    layers: [words],
  }
  const section = (type: string, ...lines: string[]) => ({
    type,
    lines: lines.map((lyrics) => ({ lyrics, chords: [] })),
  })
  const { source } = buildLyricsContentSource(
    [section('Verse', 'Awake my soul', 'And with the sun'), section('Chorus', 'All blessings flow')],
    'en',
  )
  const { slides } = projectContent({ source, template, formatId: 'hd', languageCode: 'en', measure, fonts: [] })
  return slides.map(({ layers, slice, meta }, order) => ({
    id: `s${order}`,
    name: `Part ${order + 1}`,
    order,
    primaryLanguage: 'en',
    designRole: 'lyrics',
    contentSource: { ...source, slice },
    variants: {
      'en.hd.main': {
        canvasSize,
        backgroundColor: '#000000',
        layers: stampSongLines(layers, null, `s${order}`),
        projection: meta,
      },
    },
  }))
}

it('lays a song out anew in another theme, and takes what is typed on a slide into its words', async () => {
  const home = emptyFolder()
  putInLibrary(home, 'Hymn', [], { slides: projectedSong() })
  const app = await start({ home, open: [join(home, 'Documents/Hesk Editor/Library/files/Hymn.hesk')] })
  const saved = () => app.json<{ slides: HeskSlide[] }>('**/files/Hymn.hesk').slides
  await app.resize(1440, 900)
  await within(60, () => app.has('Projected from a different theme; this file now uses another one.'))

  await app.press('Theme')
  await app.press('Switch Theme...')
  await within(30, () => app.has('Paper'))
  await app.press('Paper')
  await app.press('Re-theme')
  await within(40, async () => (await app.slideTile(1)).brightness([100, 200, 200, 200]) > 0.8)

  const lines = ['One', 'Two', 'Three', 'Four', 'Five', 'Six']
  await dialogsGone(app)
  await within(60, async () => {
    await app.click([720, 455], { times: 2 })
    await within(5, () => app.run<boolean>('document.activeElement.matches("textarea")'))
    return true
  })
  await app.key('Mod+A')
  for (const [index, line] of lines.entries()) {
    if (index) await app.key('Enter')
    await app.type(line)
  }
  await app.key('Escape')
  await within(40, () => saved().length === 3)
  expect(saved()[0]!.contentSource!.blocks?.map(({ text }) => text)).toEqual([...lines, 'All blessings flow'])

  await app.key('Mod+Z')
  await within(40, () => saved().length === 2)
  expect(saved()[0]!.contentSource!.blocks?.[0]?.text).toBe('Awake my soul')
  await app.quit()
})
