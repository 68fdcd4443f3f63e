import type { Layer, TextRecord } from '../../layers/layer.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { readStyleOverridePath } from '../../model/styleOverrides.ts'
import { roleOfLayer } from '../pour/roles.ts'

/** What an edit on a projected slide means for it. */
export type ProjectedEdit =
  | { kind: 'detach'; reason: string }
  /** Changes of style that are made again after every layout, and words that go back into the source. */
  | { kind: 'record'; set: Record<string, unknown>; text?: string }

/** They don't show, or follow from others. */
const ignoredKeys =
  'id type name zIndex locked lockedProperties collapsed aspectLocked inferredRole roleConfidence'.split(' ')
const followsWords = ['structuredText', 'songLines']
const layerPaths = ['x', 'y', 'width', 'height', 'rotation', 'opacity']
const textPaths: Record<string, string> = {
  fontSize: 'text.style.fontSize',
  fontFamily: 'text.style.fontFamily',
  fontWeight: 'text.style.fontWeight',
  letterSpacing: 'text.style.letterSpacing',
  lineHeight: 'text.style.lineHeight',
  fills: 'text.style.fill',
  align: 'text.align',
  verticalAlign: 'text.verticalAlign',
}
/** Set or cleared along with the property that they name a swatch for. */
const companions = ['fittedFontSize', 'fontFamilyRef', 'colorRef', 'fill']

const changedKeys = (before: object, after: object) =>
  Object.keys({ ...before, ...after }).filter(
    (key) => !jsonValuesEqual(Reflect.get(before, key), Reflect.get(after, key)),
  )
const detach = (reason: string): ProjectedEdit => ({ kind: 'detach', reason })

function classifyText(before: TextRecord, after: Layer): ProjectedEdit {
  if (!after.text) return detach('the text box was cleared')
  const { content } = after.text
  const keys = changedKeys(before, after.text).filter((key) => !companions.includes(key))
  const isRetyped = keys.includes('content')
  if (isRetyped && typeof content !== 'string') return detach('the words on this box are not plain text')
  const set: Record<string, unknown> = {}
  for (const key of keys.filter((one) => one !== 'content' && !(isRetyped && followsWords.includes(one)))) {
    const value = textPaths[key] && readStyleOverridePath(after, textPaths[key])
    if (value === undefined) return detach(`"${key}" on this text is not something a theme can re-apply`)
    set[textPaths[key]!] = value
  }
  return { kind: 'record', set, ...(isRetyped && { text: content as string }) }
}

/** Null for a change that means nothing. `after` is absent for a layer that was deleted. */
export function classifyProjectedEdit(before: Layer, after: Layer | undefined): ProjectedEdit | null {
  if (!after) return detach('a part of the design was deleted')
  const keys = changedKeys(before, after).filter(
    (key) => !ignoredKeys.includes(key) && !(key === 'text' && before.text),
  )
  const foreign = keys.find((key) => !layerPaths.includes(key))
  if (foreign) return detach(`"${foreign}" is not something a theme can re-apply`)
  const ofText = before.text ? classifyText(before.text, after) : { kind: 'record' as const, set: {} }
  if (ofText.kind === 'detach') return ofText
  const set = { ...Object.fromEntries(keys.map((key) => [key, readStyleOverridePath(after, key)])), ...ofText.set }
  if (!Object.keys(set).length && !('text' in ofText)) return null
  return before.text && roleOfLayer(before)
    ? { ...ofText, set }
    : detach('this box is part of the design, not a content slot')
}
