import { Container, Text } from 'pixi.js'
import type { LayerRenderer } from '../engine/types.ts'
import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'

export default {
  type: 'text',
  async build(ctx, { text, width }) {
    const node = new Container()
    if (!text) return null
    await ensureFontReady(text.fontFamily, text.fontWeight, text.fontStyle)
    const fill = text.fills?.find((one) => one.visible && one.type === 'color')
    const glyphs = new Text({
      text: typeof text.content === 'string' ? text.content : '',
      resolution: ctx.scale,
      style: {
        fontFamily: text.fontFamily,
        fontSize: text.fittedFontSize ?? text.fontSize,
        fontWeight: String(text.fontWeight ?? 400) as '400',
        fill: fill?.color ?? '#ffffff',
        lineHeight: text.fontSize * (text.lineHeight ?? 1.2),
        wordWrap: true,
        wordWrapWidth: width,
      },
    })
    node.addChild(glyphs)
    return { node, contentElement: glyphs }
  },
} satisfies LayerRenderer
