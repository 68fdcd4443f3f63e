import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { buildCard, buildSafeFrame, createPhotoLayer, createScrimRect, shareOf, thickness } from './decorations.ts'
import { sampleContent } from './sampleContent.ts'
import { createSectionLabel } from './stageLayouts.ts'
import { familyMetrics, layoutTuning, stageColors, type LayoutContext } from './style.ts'
import { createStyledTextLayer, shrinkTo } from './styledText.ts'

function caption(context: LayoutContext, rect: Rect, fontSize: number): Layer {
  const look = { fontSize, fontWeight: 600, align: 'left', colorToken: 'text' as const, reflow: shrinkTo(2), zIndex: 6 }
  return createStyledTextLayer(context, {
    name: 'Caption',
    roleId: 'subheading',
    content: sampleContent.imageCaption,
    ...rect,
    ...look,
  })
}

function lowerThird(context: LayoutContext): Layer[] {
  const { size, style } = context
  const inset = 0.022 * size.height
  const card = shareOf(size, 0.06, 0.67, 0.88, 0.22 + 2 * 0.022)
  const photo = { x: card.x + inset, y: card.y + inset, width: 0.22 * size.width, height: 0.22 * size.height }
  const beside = photo.width + 2 * inset
  const words = {
    x: card.x + beside,
    y: card.y + 0.06 * size.height,
    width: card.width - beside,
    height: 0.1 * size.height,
  }
  return [
    createPhotoLayer({ name: 'Photo', ...photo, zIndex: 5 }, style.textColor),
    caption(context, words, 0.036 * size.height),
    ...buildCard(context, card),
    ...buildSafeFrame(context),
  ]
}

/** A picture with a caption. */
export function buildImageLayout(context: LayoutContext): Layer[] {
  const { size, style, family } = context
  if (family === 'broadcast') return lowerThird(context)
  if (family === 'stage') {
    const photo = createPhotoLayer(
      { name: 'Photo', ...shareOf(size, 0.05, 0.16, 0.9, 0.62), zIndex: 0 },
      stageColors.text,
    )
    return [photo, createSectionLabel(context, 'reference', 'Image')]
  }
  const { unit } = familyMetrics(context)
  const top = family === 'portrait' ? 0.8 : 0.79
  const bar = shareOf(size, 0, top, 1, 1 - top)
  const rule = { ...bar, height: thickness(unit * layoutTuning.rule) }
  return [
    createPhotoLayer({ name: 'Photo', ...shareOf(size, 0, 0, 1, 1), zIndex: 0 }, style.textColor),
    caption(context, shareOf(size, 0.08, top + 0.055, 0.84, 0.095), unit * 0.034),
    createScrimRect(context, { name: 'Caption Bar', ...bar, token: 'background', opacity: 0.82, zIndex: 1 }),
    createScrimRect(context, { name: 'Caption Rule', ...rule, token: 'accent', opacity: 1, zIndex: 2 }),
  ]
}
