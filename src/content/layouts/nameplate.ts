import type { Layer } from '../../layers/layer.ts'
import { buildCard, buildSafeFrame, createAccentBar, createScrimRect, shareOf, thickness } from './decorations.ts'
import { sampleContent } from './sampleContent.ts'
import { familyMetrics, layoutTuning, type LayoutContext } from './style.ts'
import { createStyledTextLayer, shrinkTo, type TextLayerSpec } from './styledText.ts'

/** The card, and the sizes of name, role and detail in size units. */
function nameplateGeometry({ family, size }: Pick<LayoutContext, 'family' | 'size'>) {
  if (family === 'broadcast' || family === 'stage')
    return { card: shareOf(size, 0.055, 0.665, 0.58, 0.235), ems: [0.05, 0.026, 0.021], align: 'left', wash: false }
  if (family === 'portrait' && size.height / size.width > 1.4)
    return { card: shareOf(size, 0.07, 0.6, 0.86, 0.2), ems: [0.07, 0.034, 0.026], align: 'center', wash: true }
  return { card: shareOf(size, 0.1, 0.36, 0.8, 0.28), ems: [0.062, 0.03, 0.024], align: 'center', wash: true }
}

/** Who is speaking, to lie over other content. */
export function buildNameplateLayout(context: LayoutContext): Layer[] {
  const { card, ems, align, wash } = nameplateGeometry(context)
  const { unit } = familyMetrics(context)
  const isLeft = align === 'left'
  const bar = thickness(unit * 0.0055, 3)
  const [margin, indent] = isLeft ? [card.width * 0.055, bar] : [card.width * 0.07, 0]
  const [name, role, detail] = ems.map((em) => Math.round(unit * em)) as [number, number, number]
  let y = card.y + (card.height - name * 2 * 1.15 - 1.5 * (role + detail)) / 2
  const line = (height: number, spec: Omit<TextLayerSpec, 'x' | 'y' | 'width' | 'height'>) => {
    y += height
    const rect = { x: card.x + margin + indent, y: y - height, width: card.width - 2 * margin - indent, height }
    return createStyledTextLayer(context, { ...rect, align, reflow: shrinkTo(1), ...spec })
  }
  const { nameplateName, nameplateCredit } = sampleContent
  const length = unit * layoutTuning.ruleLength
  const above = { x: card.x + (card.width - length) / 2, y: card.y + 0.1 * card.height, width: length, height: bar }
  const dimmed = {
    name: 'Screen Wash',
    ...shareOf(context.size, 0, 0, 1, 1),
    token: 'background' as const,
    opacity: 0.45,
    zIndex: 0,
  }
  return [
    line(name * 2 * 1.15, {
      name: 'Name',
      roleId: 'heading',
      content: nameplateName,
      fontSize: name,
      fontWeight: 700,
      lineHeight: 1.15,
      reflow: shrinkTo(2),
      zIndex: 6,
    }),
    line(role * 1.5, {
      name: 'Role',
      roleId: 'subheading',
      content: nameplateCredit,
      fontSize: role,
      fontWeight: 600,
      tracked: true,
      zIndex: 5,
    }),
    line(detail * 1.5, { name: 'Detail', roleId: 'caption', content: '', fontSize: detail, muted: true, zIndex: 4 }),
    ...(wash ? [createScrimRect(context, dimmed)] : []),
    ...buildCard(context, card, 0.88),
    createAccentBar(context, 'Accent Rule', isLeft ? { ...card, width: bar } : above, 3),
    ...(context.family === 'broadcast' ? buildSafeFrame(context) : []),
  ]
}
