import type { Layer, TextRecord } from '../../layers/layer.ts'
import type { StructuredText } from '../../text/textValue.ts'
import type { TextEngine } from './textSlots.ts'

/** Fills a text from live values, named like "{timer.primary.display}". */
export interface DataBinding {
  enabled: boolean
  source: 'variable'
  template: string
  fallback?: string
  hideWhenEmpty?: boolean
}
export const bindTo = (template: string, more: Partial<DataBinding> = {}): DataBinding => ({
  enabled: true,
  source: 'variable',
  template,
  ...more,
})
export const bindingOf = ({ text }: Layer): DataBinding | undefined => text?.['dataBinding'] as DataBinding | undefined
export const refersToVariables = (text: string): boolean => /\{[\w-]+[.:][^{}\s]+\}/.test(text)
/** It shows a clock, a name or another live value, and goes on doing so. */
export function isLiveBound(layer: Layer): boolean {
  const content = layer.text?.content
  if (typeof content === 'object' && content && ('binding' in content || 'variable' in content)) return true
  return bindingOf(layer)?.enabled === true || Boolean(layer.text?.['templateSlot'])
}

/** One piece of text to place. */
export interface PourItem {
  role: string
  content: string
  structuredText?: StructuredText
  listStyle?: unknown
  dataBinding?: DataBinding
  textBuild?: Layer['textBuild']
  /** The clicks on which it comes, at once or line by line. */
  buildStep?: Layer['buildStep']
  revealBy?: unknown
  targetLayerId?: string
  autoCreateIfMissing?: boolean
  /** The box must not show it larger. */
  fitFontSize?: number
  preserveFormatting?: boolean
  /** Words that are more than a string, such as those in several languages or with chords: they move as one. */
  verbatim?: Partial<TextRecord>
}

/** What of a text is its words; the rest is how its box looks. */
export const wordFields = ['structuredText', 'dataBinding', 'songLines', 'sectionId', 'sectionName'] as const
export function withWords(layer: Layer, words: Partial<TextRecord>): Layer {
  const text: TextRecord = { ...layer.text! }
  for (const field of [...wordFields, 'fittedFontSize']) delete text[field]
  const given = Object.entries(words).filter(([, value]) => value !== undefined)
  return { ...layer, text: { ...text, ...structuredClone(Object.fromEntries(given)) } }
}

/** Words that outgrow the box which they came into get smaller; the size that the theme chose stays beside it. */
export function fitTextAfterFill(layer: Layer, engine: TextEngine, fitSize?: number): Layer {
  const { text } = layer
  if (!text || (typeof text.content === 'string' && !text.content.trim())) return layer
  if (text.resize && text.resize !== 'fixed') return layer
  const hasOwnFit = Boolean(text.textFit) && text.textFit !== 'fit-box'
  const shrinking = hasOwnFit ? text : { ...text, textFit: 'scale-down' }
  if (fitSize && fitSize > 0 && fitSize < text.fontSize)
    return { ...layer, text: { ...shrinking, fittedFontSize: fitSize } }
  const fitted = engine.fit({ ...layer, text: shrinking })
  return hasOwnFit || fitted.text!.fittedFontSize ? fitted : layer
}

export function applyPourItemToLayer(layer: Layer, item: PourItem, engine: TextEngine): Layer {
  const { structuredText, listStyle, dataBinding, textBuild, buildStep, revealBy } = item
  const content = structuredText?.content ?? item.content
  const filled = withWords(layer, { content, structuredText, listStyle, dataBinding, revealBy, ...item.verbatim })
  const timed = { ...filled, ...(textBuild && { textBuild }), ...(buildStep && { buildStep }) }
  return fitTextAfterFill(timed, engine, item.fitFontSize)
}
