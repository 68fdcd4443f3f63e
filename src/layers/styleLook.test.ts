import { expect, it } from 'vitest'
import { createFill } from '../fills/createFill.ts'
import { adjustmentRowsOf } from './adjustments.ts'
import { createShapeLayer, createTextLayer } from './factories.ts'
import { applyLibraryItemToLayer } from './libraryItems.ts'
import { compositableMasks } from './layerMasks.ts'
import { simpleEffectsOf, styleAdjustmentsOf, withSimpleEffect } from './styleLook.ts'

const style = (kind: string, value: object) => ({ id: 's', kind: kind as 'text-style', value })
const photo = {
  ...createShapeLayer(0, 0, 'rect'),
  shape: { type: 'rect', fills: [createFill('image', { image: { src: 'a' } })] },
}

it('draws the shadow, glow and blur of a style', () => {
  const effects = { shadow: { offsetX: 3, blur: 8 }, glow: { blur: 12, opacity: 0.5 }, blur: { radius: 4 } }
  const styled = applyLibraryItemToLayer(createTextLayer(0, 0, 'a'), style('text-style', { effects }))
  expect(styled.effects).toMatchObject({
    shadows: [{ enabled: true, offsetX: 3, blur: 8, opacity: 1 }],
    outerGlowEnabled: true,
    outerGlowSize: 12,
    outerGlowOpacity: 0.5,
  })
  expect(adjustmentRowsOf(styled)).toMatchObject([{ type: 'blur', blur: { radius: 4 } }])
})

it('adjusts a picture, and says it the same way when the picture is saved as a style', () => {
  const adjustments = { brightness: 1.2, saturation: 0, hueRotate: 90, blur: 3 }
  const styled = applyLibraryItemToLayer(photo, style('image-style', { adjustments }))
  expect(adjustmentRowsOf(styled)).toMatchObject([
    { brightnessContrast: { brightness: 20 } },
    { hueSaturation: { saturation: -100, hue: 90 } },
    { blur: { radius: 3 } },
  ])
  expect(styleAdjustmentsOf(styled)).toEqual(adjustments)
})

it('masks a text with the picture of its style, once', () => {
  const masked = style('text-style', { luminanceMask: { assetHash: 'h' } })
  const text = createTextLayer(0, 0, 'a')
  const twice = applyLibraryItemToLayer(applyLibraryItemToLayer(text, masked), masked, { mediaSrc: 'shown' })
  expect(compositableMasks(twice)).toMatchObject([{ textureSource: { src: 'shown', assetHash: 'h' } }])
})

it('edits the shadow that a layer lent its style', () => {
  const saved = { shadows: [{ id: 'd', enabled: true, angle: 90, distance: 5, color: '#ff0000' }], shadowEnabled: true }
  const { shadow } = simpleEffectsOf(saved)
  expect(shadow).toMatchObject({ offsetY: 5, color: '#ff0000' })
  expect(simpleEffectsOf(withSimpleEffect(saved, 'shadow', { ...shadow, blur: 9 })).shadow).toMatchObject({ blur: 9 })
  expect(withSimpleEffect(saved, 'shadow', undefined)).toEqual({})
})
