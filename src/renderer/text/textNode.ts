import { Container } from 'pixi.js'
import { formatVariableValue } from '../../text/formatVariableValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'
import { whenFontSettingsLoaded } from '../../services/fonts/canvasFont.ts'
import { swatchTexts } from '../../text/swatchTexts.ts'
import type { BuildContext, BuildResult } from '../engine/types.ts'
import { rendererPorts } from '../ports.ts'
import { boundWords, readsLiveTokens } from '../resolvedValues.ts'
import { addFilters, buildOverlayFilters } from '../styles/layerStyles.ts'
import { appendTextBoxShadows } from '../styles/outlineShadows.ts'
import { appendTextUnits, registerTextBlock } from '../builds/pieces.ts'
import { appendScopedTextBorders, appendTextBoxPaint } from './boxPaint.ts'
import { appendChordGlyphs } from './chordNodes.ts'
import { paintGlyphs } from './glyphPaint.ts'
import { refitLiveText } from './fitText.ts'
import { buildCircleSegments, buildTextSegments } from './glyphSheet.ts'
import { layoutTextLayer } from './layoutTextLayer.ts'
import { hideBelow, revealedBottom } from './paragraphReveal.ts'
import { shownTextLayer } from './shownText.ts'
import { collectTextFontFaces } from './textFaces.ts'
import { getEffectiveFontSize, getTextBoxGeometry, isTextLayer, layoutFields, type TextLayer } from './textLayout.ts'
import { lineBoxesOf } from './textLines.ts'
import { applyTextWarp } from './warpNode.ts'

/** A live slide must not wait for a slow network: it shows a stand-in and is drawn anew when the font is there. */
const liveFontWaitMs = 150

async function waitForFonts(ctx: Pick<BuildContext, 'purpose'>, layer: TextLayer): Promise<void> {
  const { fontFallback = [], chordDisplay } = layoutFields(layer.text)
  const { fontWeight: weight, fontStyle: style } = layer.text
  const chords = chordDisplay?.show
    ? [{ family: (chordDisplay['fontFamily'] as string) || layer.text.fontFamily, weight: 700 }]
    : []
  const faces = [
    ...collectTextFontFaces(layer),
    ...fontFallback.map(({ family }) => ({ family, weight, style })),
    ...chords,
  ]
  const load = async () => {
    const found = await Promise.all(
      faces.map((face) => ensureFontReady(face.family, face.weight, 'style' in face ? face.style : undefined)),
    )
    // What a missing font is drawn in.
    if (found.includes(false)) await ensureFontReady('Arial', weight, style)
    await whenFontSettingsLoaded()
  }
  const loads = [load()]
  if (ctx.purpose === 'live') loads.push(new Promise((resolve) => setTimeout(resolve, liveFontWaitMs)))
  await Promise.race(loads)
}

/** The words as this pass shows them. */
function shownTextFor(ctx: Pick<BuildContext, 'resolver' | 'resolveScope'>, layer: TextLayer): TextLayer {
  const { resolver, resolveScope } = ctx
  const resolve = (reference: unknown, formatAs?: unknown) => {
    const value = rendererPorts.values.resolve(reference, resolver, resolveScope)
    return typeof value === 'string' || typeof value === 'number' ? formatVariableValue(value, formatAs) : undefined
  }
  const stored = layer.text.content
  const isFilled = typeof stored === 'object' && stored !== null && ('variable' in stored || 'binding' in stored)
  const bound = boundWords(layer, resolver, resolveScope)
  const shown = shownTextLayer(layer, {
    activeLanguage: resolver.activeLanguage ?? resolver.primaryLanguage,
    primaryLanguage: resolver.primaryLanguage,
    swatchResolver: swatchTexts(resolver),
    tokens: { resolve },
    content: bound ?? (isFilled ? resolve(stored) : undefined),
  })
  return readsLiveTokens(layer) ? refitLiveText(shown) : shown
}

async function paintLines(ctx: BuildContext, layer: TextLayer, node: Container): Promise<void> {
  const layout = layoutTextLayer(layer)
  const { inset } = getTextBoxGeometry(layer)
  const [left, top] = [inset.left + layout.glyphOffset.x, inset.top + layout.glyphOffset.y]
  const lines = lineBoxesOf(layout, layer.text.align, layer.text.lineHeight ?? 1.2)
  const { width, height } = layer
  const { x, y, ...snug } = layout.snugBox
  const box = {
    lineBoxes: lines.map((line) => ({ ...line, x: line.x + left, y: line.y + top })),
    snugBox: { ...snug, x: x - layer.x, y: y - layer.y },
    bounds: { x: 0, y: 0, width, height },
  }
  const shadows = appendTextBoxShadows(ctx, layer, box, node)
  await appendTextBoxPaint(ctx, layer, box, node)
  appendScopedTextBorders(ctx, layer, box, 'behind', node)
  const letters = new Container({ label: `text-reveal-${layer.id}` })
  node.addChild(letters)
  const sheet = buildTextSegments(layer, layout)
  if (sheet) await paintGlyphs(ctx, layer, sheet, letters)
  appendChordGlyphs(ctx, layer, layout, letters)
  const bottom = revealedBottom(layer, layout, lines, top, ctx.buildStep)
  if (bottom !== null) hideBelow(letters, bottom)
  if (sheet) await appendTextUnits(ctx, layer, { layout, sheet, letters })
  appendScopedTextBorders(ctx, layer, box, 'front', node)
  const hasLetters = (part: Container) => part === letters || part.children.includes(letters)
  for (const part of node.children)
    if (!shadows.includes(part) && !hasLetters(part)) addFilters(part, buildOverlayFilters(ctx, layer))
}

async function buildTextOnPathContainer(ctx: BuildContext, layer: TextLayer, node: Container): Promise<void> {
  const sheet = buildCircleSegments(layer)
  if (!sheet) return
  const letters = new Container({ label: `text-build-path-${layer.id}` })
  node.addChild(letters)
  await paintGlyphs(ctx, layer, sheet, letters)
}

export async function renderTextLayer(ctx: BuildContext, layer: Layer): Promise<BuildResult | null> {
  if (!isTextLayer(layer)) {
    console.warn(`[RenderEngine] Text layer "${layer.name}" returned null - text property:`, layer.text)
    return null
  }
  await waitForFonts(ctx, layer)
  const shown = shownTextFor(ctx, layer)
  const node = new Container()
  try {
    if (shown.text['path']) await buildTextOnPathContainer(ctx, shown, node)
    else await paintLines(ctx, shown, node)
    const bent = applyTextWarp(ctx, shown, node)
    registerTextBlock(ctx, shown, bent, getEffectiveFontSize(shown.text))
    return { node: bent, contentElement: bent === node ? node : bent.children[0]! }
  } catch (error) {
    node.destroy({ children: true })
    throw error
  }
}
