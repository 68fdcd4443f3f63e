import { expect, it } from 'vitest'
import { createImageLayer, createShapeLayer, createTextLayer } from './factories.ts'
import { fitLayersToCanvas } from './fitLayers.ts'

it('fits a wide design into a tall canvas: words in the middle, the background over everything', () => {
  const wide = { width: 1920, height: 1080 }
  const words = { ...createTextLayer(860, 500), id: 'words' }
  const frame = { ...createShapeLayer(960, 540, 'rect'), id: 'frame', type: 'frame' as const }
  const inside = { ...createShapeLayer(40, 20, 'rect'), id: 'inside', parentId: 'frame' }
  const background = { ...createImageLayer('a.jpg', wide, wide), id: 'background' }
  const boxes = fitLayersToCanvas([background, words, frame, inside], wide, { width: 1080, height: 1920 }).map(
    (layer) => [layer.x, layer.y, layer.width, layer.height],
  )
  const scale = 1080 / 1920
  const top = (1920 - 1080 * scale) / 2
  expect(boxes).toEqual([
    [0, 0, 1080, 1920],
    [860 * scale, 500 * scale + top, 200 * scale, 50 * scale],
    [540, 540 * scale + top, 150 * scale, 150 * scale],
    [40 * scale, 20 * scale, 150 * scale, 150 * scale],
  ])
})

it('crops a stretched background in another shape, in place of stretching it further', () => {
  const wide = { width: 1920, height: 1080 }
  const picture = createImageLayer('a.jpg', wide, wide)
  const [fill] = picture.shape!.fills!
  const { transform: _placed, ...image } = fill!.image!
  const fills = [{ ...fill!, image: { ...image, fit: 'fill' } }]
  const stretched = { ...picture, shape: { ...picture.shape!, fills } }
  const fitIn = (width: number, height: number) =>
    fitLayersToCanvas([stretched], wide, { width, height })[0]!.shape!.fills![0]!.image!.fit
  expect([fitIn(1080, 1920), fitIn(1280, 720)]).toEqual(['cover', 'fill'])
})
