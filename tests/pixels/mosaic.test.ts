import { page } from 'vitest/browser'
import { createElement } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { OutputSlidePayload, SlideRenderState } from '../../src/layers/renderState.ts'
import { readPicture, type Rgba } from './picture.ts'

const size = { width: 320, height: 180 }
const cut = { preset: 'cut', durationMs: 0 }
const slide = (color: string): OutputSlidePayload => ({
  renderState: {
    layers: [{ ...createShapeLayer(0, 0, 'rect', [], color), ...size, id: color }],
    backgroundColor: null,
    backgroundEnabled: false,
    backgroundUrl: null,
    ...size,
    slideKey: color,
    motion: cut,
    backgroundMotion: cut,
  } as SlideRenderState,
})

test('draws each output into its band, whatever the others are sent', async () => {
  const query = new URLSearchParams({ slots: '["dest:a","dest:b"]', width: '320', height: '180', keying: 'external' })
  location.hash = `orvane-mosaic?${query}`
  const takers = new Set<(message: { slotKey: string; payload: OutputSlidePayload }) => void>()
  const push = (slotKey: string, payload: OutputSlidePayload) => {
    for (const take of takers) take({ slotKey, payload })
  }
  vi.stubGlobal('desktopAPI', {
    orvanePopout: {
      onMosaicSlidePayload: (take: Parameters<typeof takers.add>[0]) => {
        takers.add(take)
        return () => takers.delete(take)
      },
      onAudioPlans: () => () => {},
      requestAudioPlans: () => new Promise(() => {}),
      requestCurrentPayload: async (key: string) => (key === 'dest:b' ? slide('#0000ff') : null),
    },
  })
  document.body.style.margin = '0'
  const { OutputMosaicPage } = await import('../../src/presenting/pages/OutputMosaicPage.tsx')
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  root.render(createElement(OutputMosaicPage))
  const bands = async (): Promise<Rgba[]> => {
    const png = await page.screenshot({ base64: true, save: false })
    const picture = await readPicture(await (await fetch(`data:image/png;base64,${png}`)).blob())
    return [picture.at(160, 90), picture.at(160, 270)]
  }
  const white: Rgba = [255, 255, 255, 255]
  await vi.waitFor(async () => expect(await bands()).toEqual([white, [0, 0, 255, 255]]), { timeout: 15_000 })
  push('dest:a', slide('#ff0000'))
  push('dest:b', { thumbnailUrl: 'still.png' })
  push('dest:c', slide('#00ff00'))
  await vi.waitFor(
    async () =>
      expect(await bands()).toEqual([
        [255, 0, 0, 255],
        [0, 0, 255, 255],
      ]),
    { timeout: 15_000 },
  )
  root.unmount()
  expect([takers.size, document.body.style.background]).toEqual([0, ''])
  vi.unstubAllGlobals()
})
