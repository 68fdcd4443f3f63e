import { afterEach, expect, it, vi } from 'vitest'
import { buildQuestionOverlayLayout } from '../../content/layouts/pollLayouts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { deckOf, screens, startConsole } from '../../presenting/console/consoleFixture.ts'
import { consolePorts, ovcActivateSlide, ovcLoadActivePresentation } from '../../presenting/console/index.ts'
import { forgetProjectSlides } from '../../services/projectFolder/project/folderReaders.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import {
  JOIN_QR_OVERLAY_SYNTHETIC_ID,
  listSessionOverlays,
  ovcResolveThemeOverlaySlides,
  showJoinCard,
  withoutOptions,
} from './overlaySlides.ts'

const opened = vi.hoisted(() => vi.fn(async (..._place: unknown[]) => true))
vi.mock('../../presenting/console/screens/editInDesign.ts', () => ({ openForDesign: opened }))
afterEach(() => vi.unstubAllGlobals())

it("has room for a long question in a theme's band, above who asked it", () => {
  const canvasSize = { width: 1920, height: 1080 }
  const style = { name: '', fontFamily: 'Inter', backgroundColor: '#000', textColor: '#fff', accentColor: '#f00' }
  const layers = buildQuestionOverlayLayout({ style, size: canvasSize, family: 'landscape' })
  const band = withoutOptions({ variants: { 'en.hd.main': { canvasSize, layers } } } as unknown as HeskSlide)
  const shown = band.variants['en.hd.main']!.layers
  expect(shown.map(({ name }) => name)).toEqual(['Scrim', 'Question', 'Author'])
  const [, question, author] = shown
  expect(question!.height).toBeGreaterThan(4 * 1.2 * question!.text!.fontSize)
  expect(question!.y + question!.height).toBeLessThan(author!.y)
})

it("designs the join card in the presentation's theme, and shows the new look while the card is on air", async () => {
  startConsole()
  const host = new FakeHostFiles()
  const heskfile = { write: async (path: string, data: object) => host.put(path, data) }
  vi.stubGlobal('desktopAPI', { ...globalThis.desktopAPI, fs: host.fs, heskfile })
  const [folder, path] = ['/w/Themes/Warm', '/w/Themes/Warm/files/Templates.hesk']
  host.put(`${folder}/project.hesk`, { id: 'warm', files: [{ filename: 'Templates.hesk', type: 'design', order: 0 }] })
  host.put(path, deckOf({ title: { designRole: 'title' } }))
  const theme = { id: 'warm', name: 'Warm', projectPath: folder } as never
  useEditorStore.setState({ themes: [theme], activeThemeId: null, ovStatus: 'live', ovSession: { id: 's' } as never })
  consolePorts.audience.listOverlays = listSessionOverlays
  await ovcLoadActivePresentation({ ...deckOf({ a: {} }), themeId: 'warm' })
  await ovcActivateSlide('a')
  showJoinCard()
  const edit = () => listSessionOverlays().find(({ slide }) => slide.id === JOIN_QR_OVERLAY_SYNTHETIC_ID)!.edit!()

  await Promise.all([edit(), edit()])
  await edit()
  const file = host.json<HeskFile>(path)
  const [, card, ...more] = file.slides
  expect([card!.designRole, card!.tier, more]).toEqual(['joinQr', 'overlay', []])
  expect(opened.mock.calls).toEqual([
    [folder, path, card!.id],
    [folder, path, card!.id],
  ])

  const [variant] = Object.values(card!.variants)
  variant!.layers = variant!.layers.map((layer) => ({ ...layer, x: layer.name === 'Card' ? 7 : layer.x }))
  host.put(path, file)
  forgetProjectSlides(folder)
  await ovcResolveThemeOverlaySlides()
  const shown = screens.get('room')!.state.overlayLayers!
  expect(shown.find(({ name }) => name === 'Card')!.x).toBe(7)
})
