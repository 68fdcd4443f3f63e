import type { Layer } from '../../layers/layer.ts'
import { measurePageText } from '../../services/fonts/canvasFont.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import type { LayerChange } from './write.ts'

/** A box that differs by no more is left as it is. */
const smallestChangePx = 5

function measuredBox({ text }: Layer, primaryLanguage: string): { width: number; height: number } | null {
  const size = text!.fontSize || 24
  const spec = {
    family: text!.fontFamily || 'Arial',
    size,
    weight: text!.fontWeight ?? 'normal',
    style: text!.fontStyle ?? 'normal',
  }
  const lines = resolveTextContent(text!.content, { primaryLanguage }).split('\n')
  const widths = lines.map((line) => {
    if (!line) return 0
    const width = measurePageText(line, spec)
    return width === undefined ? NaN : width + (text!.letterSpacing ?? 0) * (Array.from(line).length - 1)
  })
  const width = Math.max(...widths)
  // The page can't measure text.
  if (Number.isNaN(width)) return null
  return {
    width: Math.max(width + 10, 50),
    height: Math.max(lines.length * size * (text!.lineHeight ?? 1.2) + 10, 20),
  }
}

/** The changes that bring text boxes to the size of their words in the language. */
export function fitTextToContent(layers: readonly Layer[], ids: readonly string[], language: string): LayerChange[] {
  return layers.flatMap((layer) => {
    if (!ids.includes(layer.id) || layer.type !== 'text' || !layer.text?.content) return []
    const box = measuredBox(layer, language)
    if (!box) return []
    const patch = {
      ...(Math.abs(box.width - layer.width) > smallestChangePx && { width: box.width }),
      ...(Math.abs(box.height - layer.height) > smallestChangePx && { height: box.height }),
    }
    return Object.keys(patch).length ? [{ kind: 'patch' as const, id: layer.id, patch }] : []
  })
}
