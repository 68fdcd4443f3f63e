import { expect, it } from 'vitest'
import type { Layer } from '../layers/layer.ts'
import { normalizeLegacyLayers } from './legacyLayers.ts'
import { applyShadowsToFx } from './layerShadows.ts'

const cases: [string, object, object][] = [
  [
    'a text background with a stroke',
    {
      text: {
        fill: '#111111',
        backgroundFill: { type: 'color', color: '#222222', stroke: { enabled: true, color: '#333333', width: 2 } },
      },
    },
    {
      text: {
        fills: [
          { id: 'bgfill-a', type: 'color', color: '#222222', scope: 'box' },
          { type: 'color', color: '#111111', scope: 'glyph' },
        ],
        strokes: [{ id: 'bgstroke-a', width: 2, placement: 'behind', paint: { color: '#333333' } }],
        backgroundCornerRadius: 4,
      },
    },
  ],
  [
    'flat shadow fields',
    { effects: { shadowBlur: 6 } },
    { effects: { shadowBlur: 6, shadows: [{ enabled: false, scope: 'glyph', blur: 6 }] } },
  ],
  [
    'a single mask',
    { width: 200, height: 100, mask: { enabled: true, dataUrl: 'data:m', gradientMask: { enabled: true } } },
    {
      masks: [
        { type: 'texture', textureSource: { src: 'data:m', channel: 'luma' } },
        { type: 'gradient', gradientSource: { type: 'linear', end: { x: 200, y: 100 }, startValue: 1, endValue: 0 } },
      ],
    },
  ],
  [
    'stripes and overlay fills',
    {
      fills: [
        { type: 'stripes' },
        { type: 'color-overlay', colorOverlay: { color: '#444444' } },
        { type: 'gradient-overlay' },
      ],
    },
    {
      fills: [
        { type: 'repeat', repeat: { tiling: { angle: 45 } } },
        { type: 'color', color: '#444444' },
      ],
    },
  ],
  [
    'strokes that carry their colour',
    { shape: { strokes: [{ color: '#555555', width: 3 }] } },
    { shape: { strokes: [{ width: 3, paint: { type: 'color', color: '#555555' } }] } },
  ],
  [
    'numbers that were not finite',
    { x: null, opacity: null, text: { fontSize: null, fills: [] } },
    { x: 0, opacity: 1 },
  ],
  [
    'an inner shadow beside the outer one',
    { effects: { shadowEnabled: true, innerShadowEnabled: true, innerShadowChoke: 3 } },
    { effects: { shadows: [{ enabled: true }, { enabled: true, inner: true, spread: 3 }] } },
  ],
  [
    'nested layers',
    { frame: { childLayers: [{ id: 'b', effects: { shadowBlur: 1 } }] } },
    { frame: { childLayers: [{ effects: { shadows: [{ blur: 1 }] } }] } },
  ],
]
it.each(cases)('brings %s to the current shape, once', (_name, old, expected) => {
  const layers = [{ id: 'a', type: 'text', ...structuredClone(old) }] as unknown as Layer[]
  expect(normalizeLegacyLayers(layers)).toBe(true)
  expect(layers[0]).toMatchObject(expected)
  const settled = structuredClone(layers)
  expect(normalizeLegacyLayers(layers)).toBe(false)
  expect(layers).toEqual(settled)
})

it('mirrors the first glyph shadow of each kind in the flat fields', () => {
  const drop = { id: 'd', enabled: true, blur: 5, spread: 1 }
  const inner = { id: 'i', enabled: true, inner: true, spread: 2, blendMode: 'multiply' }
  const mirrored = applyShadowsToFx({ shadowAngle: 90, other: 1 }, [drop, inner])
  expect(mirrored).toMatchObject({ other: 1, shadowBlur: 5, innerShadowChoke: 2, innerShadowBlendMode: 'multiply' })
  expect(mirrored).not.toHaveProperty('shadowAngle')
  const box = { id: 'b', enabled: true, scope: 'background' }
  expect(applyShadowsToFx(mirrored, [box])).toEqual({ other: 1, shadows: [box] })
})
