import type { LayerTextData, TextStyle, Warp, WarpStyle } from 'ag-psd'
import type { ResolverContext } from '../../fills/resolveValue.ts'
import { getCanvasMatrix } from '../../geometry/canvasPlace.ts'
import { applyMatrix, decomposeMatrix } from '../../geometry/transform.ts'
import { warpKinds, type TextWarp } from '../../geometry/warp.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LayerTree } from '../../layers/layerTree.ts'
import { layoutTextLayer } from '../../renderer/text/layoutTextLayer.ts'
import { getTextBoxGeometry } from '../../renderer/text/textLayout.ts'
import { findInstalledFontFace } from '../../services/fonts/systemFonts.ts'
import { toProPresenterTextLayer } from '../../services/proPresenter/design/textLayer.ts'
import type { ProPresenterTextLayer, TextRun } from '../../services/proPresenter/writing/buildInput.ts'
import { buildPostScriptFontName, psdColor } from './vocabulary.ts'

function styleOf(run: Partial<TextRun>, text: ProPresenterTextLayer): TextStyle {
  const family = run.fontFamily ?? (text.fontFamily || 'Arial')
  const weight = run.bold === undefined ? text.fontWeight : run.bold ? 700 : 400
  const slant = run.italic === undefined ? text.fontStyle : run.italic ? 'italic' : 'normal'
  const name = findInstalledFontFace(family, weight, slant)?.postscriptName
  const fontSize = run.fontSize ?? text.fontSize ?? 24
  return {
    font: { name: name ?? buildPostScriptFontName(family, weight, slant), type: 1 },
    fontSize,
    fillColor: run.color || !text.color ? psdColor(run.color) : text.color,
    fillFlag: true,
    ...(text.lineHeight && { leading: text.lineHeight * fontSize, autoLeading: false }),
    ...(text.letterSpacing && { tracking: Math.round((text.letterSpacing / fontSize) * 1000) }),
    ...((run.underline ?? text.underline) && { underline: true }),
  }
}

function warpOf({ kind = '', bend = 0, horizontalDistortion = 0, verticalDistortion = 0 }: TextWarp = {}) {
  if (!warpKinds.includes(kind) || !(bend || horizontalDistortion || verticalDistortion)) return undefined
  const style = kind.replace(/-(.)/, (_dash, letter: string) => letter.toUpperCase()) as WarpStyle
  const distortion = { perspective: horizontalDistortion, perspectiveOther: verticalDistortion }
  return { style, value: bend, ...distortion, rotate: 'horizontal' } satisfies Warp
}

/** From its first baseline; a text that wraps keeps its box, or the first edit would put it all on one line. */
function placeOf(layer: Layer, shown: ProPresenterTextLayer, tree: LayerTree): Partial<LayerTextData> {
  const matrix = getCanvasMatrix(layer, tree)
  const { rotation, scaleY } = decomposeMatrix(matrix)
  const layout = layoutTextLayer({ ...layer, text: { ...layer.text!, content: shown.text, listStyle: undefined } })
  const { inset, usableWidth, usableHeight } = getTextBoxGeometry(layer)
  const wraps = layout.lines.length > shown.text.split('\n').length
  const share = wraps ? 0 : ({ center: 0.5, right: 1 }[shown.alignment ?? ''] ?? 0)
  const baseline = inset.top + layout.glyphOffset.y + layout.drawnBaselineOffset
  const inBox = { x: inset.left + usableWidth * share, y: wraps ? baseline - layout.capHeight : baseline }
  const [{ x, y }, angle] = [applyMatrix(matrix, inBox), (rotation * Math.PI) / 180]
  const boxBounds = [0, 0, usableWidth, Math.max(usableHeight, layout.blockHeight)].map(
    (side) => side * Math.abs(scaleY),
  )
  return {
    transform: [Math.cos(angle), Math.sin(angle), -Math.sin(angle), Math.cos(angle), x, y],
    ...(wraps && { shapeType: 'box', boxBounds }),
  }
}

/** What keeps a text editable. Undefined for one without words. */
export function textDataOf(layer: Layer, tree: LayerTree, values: ResolverContext): LayerTextData | undefined {
  if (!layer.text) return undefined
  const isUpper = layer.text['textCase'] === 'upper'
  const asTyped = isUpper ? { ...layer, text: { ...layer.text, textCase: undefined } } : layer
  const scale = Math.abs(decomposeMatrix(getCanvasMatrix(layer, tree)).scaleY)
  const shown = toProPresenterTextLayer(asTyped, { box: layer, scale, opacity: 1 }, values)
  if (!shown) return undefined
  const style = (run: Partial<TextRun>) => ({ ...styleOf(run, shown), ...(isUpper && { fontCaps: 2 }) })
  const warp = warpOf((layer.text['warp'] as TextWarp | null) ?? undefined)
  return {
    text: shown.text,
    antiAlias: 'crisp',
    orientation: 'horizontal',
    ...placeOf(layer, shown, tree),
    ...(warp && { warp }),
    style: style({}),
    ...(shown.runs && { styleRuns: shown.runs.map((run) => ({ length: run.text.length, style: style(run) })) }),
    paragraphStyle: { justification: (['center', 'right'] as const).find((one) => one === shown.alignment) ?? 'left' },
  }
}
