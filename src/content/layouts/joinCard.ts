import { createFill } from '../../fills/createFill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { bindTo } from '../pour/pourItem.ts'
import { createAccentBar, createBoundImageLayer, createScrimRect, grown, shareOf } from './decorations.ts'
import { rectLayer } from './defaultLayers.ts'
import { layoutTuning, type LayoutContext } from './style.ts'
import { createStyledTextLayer, shrinkTo, type TextLayerSpec } from './styledText.ts'

/** Where the parts of the card stand that invites the audience to a game. */
export interface JoinCardLayout extends Record<'card' | 'accent' | 'title' | 'subtitle' | 'join' | 'plate', Rect> {
  landscape: boolean
  cardRadius: number
  titleSize: number
  subtitleSize: number
  joinSize: number
  textAlign: 'center' | 'left'
}

/** Hands out boxes one below the other. */
function column(x: number, top: number, width: number, isCentred: boolean) {
  let y = top
  return (height: number, gapAfter: number, ownWidth = width): Rect => {
    y += height + gapAfter
    return { x: x + (isCentred ? (width - ownWidth) / 2 : 0), y: y - height - gapAfter, width: ownWidth, height }
  }
}
const headingOf = (titleSize: number) => ({
  bar: Math.max(4, 0.1 * titleSize),
  title: titleSize * 1.15 * 2,
  subtitle: 0.7 * titleSize,
})

export function landscapeJoinCardLayout(width: number, height: number): JoinCardLayout {
  const [inner, content, titleSize, joinSize] = [0.035 * height, 0.24 * width, 0.055 * height, 0.026 * height]
  const { bar, title, subtitle } = headingOf(titleSize)
  const side = Math.min(content, 0.38 * height)
  const tall = bar + 0.5 * titleSize + title + subtitle + 0.05 * height + side + 1.4 * joinSize + 2 * inner
  const card = {
    x: width - 0.05 * height - content - 2 * inner,
    y: (height - tall) / 2,
    width: content + 2 * inner,
    height: tall,
  }
  const next = column(card.x + inner, card.y + inner, content, true)
  return {
    landscape: true,
    card,
    cardRadius: 0.6 * inner,
    accent: next(bar, 0.35 * titleSize, 1.6 * titleSize),
    title: next(title, 0.15 * titleSize),
    subtitle: next(subtitle, 0.03 * height),
    plate: next(side, 0.02 * height, side),
    join: next(1.4 * joinSize, 0),
    titleSize,
    subtitleSize: titleSize / 2,
    joinSize,
    textAlign: 'center',
  }
}

export function portraitJoinCardLayout(width: number, height: number): JoinCardLayout {
  const [margin, inner, side, titleSize, joinSize] = [
    0.05 * width,
    0.045 * width,
    0.3 * width,
    0.06 * width,
    0.032 * width,
  ]
  const { bar, title, subtitle } = headingOf(titleSize)
  const words = bar + 0.4 * titleSize + title + subtitle + 0.015 * height + 2.8 * joinSize
  const tall = Math.max(words, side) + 2 * inner
  const card = { x: margin, y: height - margin - tall, width: width - 2 * margin, height: tall }
  const next = column(card.x + inner, card.y + (tall - words) / 2, card.width - 3 * inner - side, false)
  return {
    landscape: false,
    card,
    cardRadius: 0.6 * inner,
    accent: next(bar, 0.3 * titleSize, 1.6 * titleSize),
    title: next(title, 0.1 * titleSize),
    subtitle: next(subtitle, 0.015 * height),
    join: next(2.8 * joinSize, 0),
    plate: { x: card.x + card.width - inner - side, y: card.y + (tall - side) / 2, width: side, height: side },
    titleSize,
    subtitleSize: titleSize / 2,
    joinSize,
    textAlign: 'left',
  }
}

/** The game's picture, and over it the card with the code for joining. */
export function buildJoinCardLayout(context: LayoutContext): Layer[] {
  const { size } = context
  const at = (size.width >= size.height ? landscapeJoinCardLayout : portraitJoinCardLayout)(size.width, size.height)
  const { textZ } = layoutTuning
  const text = (
    name: string,
    roleId: string,
    content: string,
    rect: Rect,
    fontSize: number,
    more: Partial<TextLayerSpec>,
  ) =>
    createStyledTextLayer(context, {
      name,
      roleId,
      content,
      ...rect,
      fontSize,
      fontWeight: 600,
      align: at.textAlign,
      colorToken: 'text',
      zIndex: textZ,
      ...more,
    })
  const live = (variable: string) => ({ dataBinding: bindTo(`{orvane.session.${variable}}`, { hideWhenEmpty: true }) })
  const code = grown(at.plate, -0.07 * at.plate.width)
  const white = [createFill('color', { color: '#FFFFFF' })]
  const card = [
    createScrimRect(context, {
      name: 'Join Card',
      ...at.card,
      token: 'background',
      opacity: 0.88,
      radius: at.cardRadius,
      zIndex: 1,
    }),
    text('Game Title', 'heading', 'Game Night', at.title, at.titleSize, {
      fontWeight: 800,
      lineHeight: 1.15,
      reflow: shrinkTo(2),
    }),
    text('Play on your phone', 'subheading', 'Scan to play on your phone', at.subtitle, at.subtitleSize, {
      muted: true,
      reflow: shrinkTo(1),
    }),
    text('Join URL', 'joinUrl', 'join.example/ABCD', at.join, at.joinSize, {
      colorToken: 'accent',
      ...live('joinUrl'),
    }),
    text('Not Live', 'offlineLabel', '', at.join, at.joinSize, { muted: true, ...live('offlineLabel') }),
    text('QR Placeholder', 'qrPlaceholder', 'The join code appears here', code, 0.08 * code.width, {
      align: 'center',
      lockColor: '#12161C',
      zIndex: textZ + 1,
    }),
    createAccentBar(context, 'Accent', at.accent),
    rectLayer({ name: 'QR Plate', ...at.plate, zIndex: 2 }, undefined, white, 0.05 * at.plate.width),
    createBoundImageLayer({
      name: 'Join QR',
      roleId: 'qr',
      ...code,
      zIndex: textZ + 2,
      providerId: 'orvane',
      variableId: 'session.qr',
    }),
  ]
  const game = rectLayer({ name: 'Game', ...shareOf(size, 0, 0, 1, 1), zIndex: 0 }, 'game', [
    createFill('color', { color: '#000000', opacity: 0.3 }),
  ])
  return [game, ...card.map((layer) => ({ ...layer, gameOverlay: 'join' }))]
}
