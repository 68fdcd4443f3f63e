import { substituteAssignmentsIntoAllVariants } from '../../content/pour/fillText.ts'
import { withWords, type PourItem } from '../../content/pour/pourItem.ts'
import { boxesLeftOut } from '../../content/pour/textSlots.ts'
import { createFill } from '../../fills/createFill.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import {
  routeHighlightTemplate,
  templateLayers,
  templateSubstitutionMessage,
} from '../../layers/templates/highlightTemplateRouting.ts'
import { ensurePourFontsReady, textEngine } from '../../services/content/textEngine.ts'
import {
  buildChunkedHighlightAssignments,
  findBodyBox,
  textRoleOf,
} from '../../services/document/highlights/highlightChunks.ts'
import {
  highlightLabel,
  knownHighlightType,
  normalizeHighlightText,
} from '../../services/document/highlights/highlightTypes.ts'
import { runsToStructuredText, textOfRuns, type RichTextRun } from '../../services/document/highlights/richTextRuns.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey, getVariantKey } from '../../model/variantKeys.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { formatSize } from '../editorStore/canvasSize.ts'
import type { CreateSlideOptions } from '../editorStore/slideSlice.ts'
import { loadTemplates, prepareTemplates } from '../themes/applyTheme.ts'
import { waitForThemes } from '../themes/followThemes.ts'
import { slideFromTemplate } from '../themes/slideTemplates.ts'
import { useEditorStore } from '../useEditorStore.ts'

const get = useEditorStore.getState

/** One slide that is still to be made, and where its words begin in the document. */
export interface LaidOutSlide {
  slide: CreateSlideOptions
  pos: number
  /** The same words in the design of the slide that it replaces; nothing when that has another theme. */
  inDesignOf?: (former: StoreSlide) => Pick<StoreSlide, 'variants' | 'textFlows'> | undefined
}
export interface HighlightLayout {
  /** Nothing in it waits, so that the slides of a highlight are one step for undo. */
  layOut(runs: readonly RichTextRun[], source?: string): LaidOutSlide[]
  /** The theme lacks the layout that was asked for. */
  warning?: string
}

export const spokenType = (type: string): string => type.replace('_', ' ')
const longestName = 30
function slideName(type: string, words: string): string {
  const text = words.replace(/\s+/g, ' ')
  return `${spokenType(type)}: ${text.slice(0, longestName)}${text.length > longestName ? '...' : ''}`
}

/** Texts that the person added stay. Translations are of the former words, and go. */
function refilled(slide: StoreSlide, items: readonly PourItem[]): Pick<StoreSlide, 'variants' | 'textFlows'> {
  const { textFlows, primaryLanguage } = slide
  const own = Object.entries(structuredClone(slide.variants)).filter(
    ([, { languageCode }]) => languageCode === primaryLanguage,
  )
  for (const [, variant] of own) variant.layers = withoutFormerWords(variant.layers, slide)
  const targetedRoles = new Set(['reference'])
  const options = { engine: textEngine, textFlows, clearUnfilled: 'targeted', targetedRoles }
  return {
    variants: substituteAssignmentsIntoAllVariants(Object.fromEntries(own), getPrimaryKey(slide), items, options),
    ...(textFlows && { textFlows }),
  }
}

/** A box that was taken out of the flow after it had got its share would show those words beside the new ones. */
function withoutFormerWords(layers: Layer[], { textFlows, sourceHighlightText }: StoreSlide): Layer[] {
  const leftOut = boxesLeftOut(layers, textFlows)
  const poured = normalizeHighlightText(sourceHighlightText)
  const isFormer = (layer: Layer) => {
    if (!layer.text || !leftOut.includes(layer)) return false
    const words = normalizeHighlightText(resolveTextContent(layer.text.content))
    return words !== '' && poured.includes(words)
  }
  return layers.map((layer) => (isFormer(layer) ? withWords(layer, { content: '' }) : layer))
}

/** Null without a theme, or when it has no templates. `index` goes through the templates of one role in turn. */
export async function resolveHighlightTemplate(
  documentId: string,
  { type, role, index = 0 }: { type: string; role: string; index?: number },
): Promise<HighlightLayout | null> {
  await waitForThemes()
  const theme = get().getCreationTheme(documentId)
  const templates = theme?.projectPath ? await loadTemplates(theme) : []
  const routed = routeHighlightTemplate(role, templates, index)
  if (!theme || !routed) return null
  const picked = templates.filter(({ id }) => id === routed.picked.slideId)
  const [pickedTemplate] = await prepareTemplates(get, theme, picked)
  const bodyBox = routed.substituted ? undefined : findBodyBox(templateLayers(pickedTemplate!))
  const layOut: HighlightLayout['layOut'] = (runs, source) =>
    buildChunkedHighlightAssignments(type, runs, { box: bodyBox, measure: textEngine.measure, source }).map(
      ({ items, pos }) => {
        const { variants: empty, ...slide } = slideFromTemplate(get(), theme, pickedTemplate!)
        const variants = substituteAssignmentsIntoAllVariants(empty, Object.keys(empty)[0]!, items, {
          engine: textEngine,
          textFlows: slide.textFlows,
        })
        const inDesignOf = (former: StoreSlide) =>
          former.themeRef?.themeId === theme.id ? refilled(former, items) : undefined
        return { slide: { ...slide, name: slideName(type, items[0]!.content), variants }, pos, inDesignOf }
      },
    )
  return { layOut, ...(routed.substituted && { warning: templateSubstitutionMessage(role, routed.usedRole) }) }
}

const plainCanvas = { width: 1920, height: 1080 }
function plainLayer(
  type: string,
  name: string,
  box: Pick<Layer, 'x' | 'y' | 'width' | 'height'>,
  look: Partial<TextRecord>,
): Layer {
  const layer = createTextLayer(box.x, box.y, '')
  const fills = [createFill('color', { color: '#ffffff', scope: 'glyph' })]
  const text = { ...layer.text!, fontFamily: 'Inter', verticalAlign: 'middle', textFit: 'scale-down', fills, ...look }
  // By it, a theme that is chosen later finds the right box for the words.
  return { ...layer, ...box, name, role: textRoleOf(type), text: text as TextRecord }
}
function plainSlide(name: string, layer: Layer, words: Partial<TextRecord>): CreateSlideOptions {
  const formatId = normalizeFormatId(get().activeFormatId)
  const canvasSize = formatSize(get(), formatId)
  const [across, down] = [canvasSize.width / plainCanvas.width, canvasSize.height / plainCanvas.height]
  const box = { x: layer.x * across, y: layer.y * down, width: layer.width * across, height: layer.height * down }
  const layers = [textEngine.fit({ ...layer, ...box, text: { ...layer.text!, ...words } as TextRecord })]
  const key = getVariantKey(get().activeLanguageCode, formatId, 'main')
  return { name, variants: { [key]: { canvasSize, backgroundColor: '#000000', layers } } }
}
const withFontsOf = (layer: Layer) => ensurePourFontsReady([{ variants: { plain: { layers: [layer] } } }])

/** One slide with the words in its middle. */
export async function plainLayout(type: string): Promise<HighlightLayout> {
  const box = { x: 200, y: 400, width: 1520, height: 280 }
  const layer = plainLayer(type, spokenType(type), box, { fontSize: 64, align: 'center', lineHeight: 1.4 })
  await withFontsOf(layer)
  return {
    layOut(runs) {
      const [content, structuredText] = [textOfRuns(runs), runsToStructuredText(runs)]
      const slide = plainSlide(slideName(type, content), layer, { content, ...(structuredText && { structuredText }) })
      return [{ slide, pos: runs[0]!.pos }]
    },
  }
}

const plainSizes = { slide: 64, title: 110, subtitle: 76, key_point: 84, scripture: 60, bullets: 60, quote: 64 }
const boldTypes = ['title', 'key_point']
export function plainTextStyle(type: string): { fontSize: number; fontWeight: number; align: 'left' | 'center' } {
  return {
    fontSize: (plainSizes as Record<string, number>)[knownHighlightType(type)] ?? plainSizes.slide,
    fontWeight: boldTypes.includes(type) ? 700 : 400,
    align: type === 'bullets' ? 'left' : 'center',
  }
}

/** For a whole document without a theme: each type in a size of its own, on as many slides as its words need. */
export async function typedPlainLayout(type: string): Promise<HighlightLayout> {
  const x = type === 'bullets' ? 120 : 192
  const place = { x, y: 270, width: plainCanvas.width - 2 * x, height: 540 }
  const box = plainLayer(type, highlightLabel(type), place, { ...plainTextStyle(type), lineHeight: 1.3 })
  await withFontsOf(box)
  return {
    layOut: (runs) =>
      // As plain words, so that a reference stays in the one box.
      buildChunkedHighlightAssignments(/^(sub)?title$/.test(type) ? type : 'slide', runs, {
        box,
        measure: textEngine.measure,
      }).map(({ items: [item], pos }) => {
        const { content, structuredText } = item!
        return { slide: plainSlide(box.name, box, { content, ...(structuredText && { structuredText }) }), pos }
      }),
  }
}
