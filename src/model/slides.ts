import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { randomBase36 } from './ids.ts'
import type { FileKind, HeskSlide, LanguageOption, SlideFields, StoreSlide, StoreVariant } from './records.ts'
import { getVariantKey } from './variantKeys.ts'

/** The optional slide fields that travel unchanged whenever a slide is rebuilt. */
export const SLIDE_PASSTHROUGH_FIELDS = Object.freeze([
  'slideType',
  'designRole',
  'groupId',
  'backgroundCue',
  'notes',
  'tier',
  'overlayFormats',
  'displayDurationMs',
  'autoAdvance',
  'sourceHighlightText',
  'sourceAnchor',
  'textFlows',
  'previewOnly',
  'themeRef',
  'stageTemplateRef',
  'stageOnly',
  'templateForGame',
  'contentSource',
  'styleOverrides',
  'actions',
  'quickCreateQuestion',
  'game',
  'credits',
  'triggers',
  'variables',
] as const satisfies (keyof SlideFields)[])

const isThere = (value: unknown) => value !== undefined && !(Array.isArray(value) && value.length === 0)

/** Values are shared with the slide, not copied. */
export const pickSlidePassthroughFields = (slide: SlideFields | null | undefined): SlideFields =>
  Object.fromEntries(
    SLIDE_PASSTHROUGH_FIELDS.map((name) => [name, slide?.[name]]).filter(([, value]) => isThere(value)),
  )

export function createMainVariant(
  languageCode: string,
  formatId: string,
  layers: readonly Layer[],
  canvasSize: Size,
): StoreVariant {
  return {
    languageCode,
    formatId,
    snapshotId: 'main',
    snapshotName: 'Main',
    layers: JSON.parse(JSON.stringify(layers)) as Layer[],
    canvasSize: { ...canvasSize },
    createdAt: Date.now(),
  }
}

export function createBlankSlide(
  canvasSize: Size,
  options: { languageCode?: string; formatId?: string; donor?: { fileId?: string; fileType?: FileKind } } = {},
): StoreSlide {
  const { languageCode = 'en', formatId = 'hd', donor } = options
  const variant = { ...createMainVariant(languageCode, formatId, [], canvasSize), backgroundColor: '#000000' }
  return {
    id: `slide_blank_${variant.createdAt}_${randomBase36(7)}`,
    name: 'Blank',
    order: 0,
    source: 'document',
    ...(donor?.fileId && { fileId: donor.fileId }),
    ...(donor?.fileType && { fileType: donor.fileType }),
    designRole: 'blank',
    createdAt: variant.createdAt,
    primaryLanguage: languageCode,
    primaryFormatId: formatId,
    layers: [],
    variants: { [getVariantKey(languageCode, formatId, 'main')]: variant },
  }
}

export const DEFAULT_REFLOW_SETTINGS = Object.freeze({
  autoReflow: true,
  scaleMode: 'fit',
  safeArea: Object.freeze({ top: 5, right: 5, bottom: 5, left: 5 }),
  textBehavior: 'scale',
  minFontScale: 0.5,
  maxFontScale: 1.5,
  fullCanvasMode: 'cover',
})

export const DEFAULT_LANGUAGE_OPTIONS: readonly LanguageOption[] = Object.freeze([
  { code: 'en', name: 'English', nativeName: 'English' },
  { code: 'es', name: 'Spanish', nativeName: 'Español' },
  { code: 'fr', name: 'French', nativeName: 'Français' },
  { code: 'de', name: 'German', nativeName: 'Deutsch' },
  { code: 'pt', name: 'Portuguese', nativeName: 'Português' },
  { code: 'zh', name: 'Chinese', nativeName: '中文' },
  { code: 'ko', name: 'Korean', nativeName: '한국어' },
  { code: 'ja', name: 'Japanese', nativeName: '日本語' },
])

/** Empty for the name that a new slide gets: "Slide 2" would mislead once that slide stands third. */
export const givenSlideName = (name: string): string => (/^Slide \d+$/.test(name) ? '' : name)

/** What to call a slide where it isn't seen; undefined for one that is gone. */
export function slideTitleIn(slides: readonly Pick<HeskSlide, 'id' | 'name' | 'order'>[], slideId: string) {
  const inOrder = slides.toSorted((a, b) => a.order - b.order)
  const at = inOrder.findIndex(({ id }) => id === slideId)
  return at < 0 ? undefined : givenSlideName(inOrder[at]!.name) || `Slide ${at + 1}`
}
