import type { Layer } from '../../layers/layer.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { roleLabelFromId } from '../pour/designRoles.ts'
import { roleContentSpec } from '../layouts/roleCards.ts'
import { isImageLike } from '../pour/inferRoles.ts'
import { isLiveBound } from '../pour/pourItem.ts'
import { roleSchemaFor } from '../pour/roleSchemas.ts'
import { areRolesCompatible, roleOfLayer } from '../pour/roles.ts'

export interface QuickCreateField {
  key: string
  /** The role of the layers that take it. */
  slot: string
  label: string
  control: 'single-line' | 'multi-line' | 'date' | 'time' | 'media' | 'timer' | 'cta'
  placeholder?: string | undefined
  help?: string | undefined
  rows?: number | undefined
  /** The template has no box for it. */
  isUnplaced?: boolean
}

/** What stands in a field. */
export interface FieldValue {
  literal: string
  /** A live value in place of the typed words. */
  binding?:
    | { slug: string; position: string; kind: string; template: string; resolvedName?: string | undefined }
    | undefined
  /** Of a call to action. */
  link?: string
}

function controlOf(slot: string): QuickCreateField['control'] {
  if (slot === 'date' || slot === 'time' || slot === 'media' || slot === 'timer' || slot === 'cta') return slot
  return ['body', 'call', 'response'].includes(slot) ? 'multi-line' : 'single-line'
}

/** A role's fields with the hints of its card, in the card's order. */
export function describeRoleFields(role: string): QuickCreateField[] {
  const hints = roleContentSpec(role)?.fields ?? []
  const place = (slot: string) => hints.findIndex((hint) => hint.role === slot)
  const fields = (roleSchemaFor(role)?.fields ?? []).map(({ key, slot, label }) => {
    const { placeholder, help, rows } = hints[place(slot)] ?? {}
    return { key, slot, label, control: controlOf(slot), placeholder, help, rows }
  })
  return fields.toSorted((a, b) => place(a.slot) - place(b.slot))
}

const songFields: QuickCreateField[] = [
  { key: 'heading', slot: 'heading', label: 'Song title', control: 'single-line' },
]
const passageHelp = 'Looked up above, or pasted from anywhere.'
const passageFields: QuickCreateField[] = [
  { key: 'text', slot: 'body', label: 'Passage', control: 'multi-line', rows: 6, help: passageHelp },
]

/** What is asked for a type, with a field more for each box that only its template has. */
export function listQuickCreateFields(role: string, template: readonly Layer[] | undefined): QuickCreateField[] {
  if (role === 'lyrics') return songFields
  if (role === 'scripture') return passageFields
  const fillable = (template ?? []).filter((layer) => (layer.text ? !isLiveBound(layer) : isImageLike(layer)))
  const slots = [
    ...new Set(fillable.map((layer) => (layer.text || roleOfLayer(layer) === 'media') && roleOfLayer(layer))),
  ]
  const sharesBox = (key: string) => roleSchemaFor(role)?.fields.some((field) => field.key === key && field.slotFamily)
  const hasBox = ({ key, slot }: QuickCreateField) =>
    sharesBox(key) || slots.some((one) => one && areRolesCompatible(one, slot))
  const own = describeRoleFields(role).map((field) => ({
    ...field,
    isUnplaced: template !== undefined && field.control !== 'media' && !hasBox(field),
  }))
  const more = slots.flatMap((slot) => {
    if (!slot || slot === 'label' || own.some((field) => field.slot === slot)) return []
    const box = fillable.find((layer) => roleOfLayer(layer) === slot)!
    // "Team 2" says more than "Option 2".
    const label = /\d$/.test(slot) ? box.name : roleLabelFromId(slot)
    return { key: slot, slot, label, control: controlOf(slot), placeholder: resolveTextContent(box.text?.content) }
  })
  return [...own, ...more]
}

/** A span of days or hours from a calendar comes in words, which no picker can show. */
export const isPickedMoment = (control: QuickCreateField['control'], text: string): boolean =>
  (control === 'date' || control === 'time') && /^[\d:-]*$/.test(text)

/** Date and time fields hold "2026-12-24" and "18:00"; a slide says them in words. */
function inWords(control: QuickCreateField['control'], text: string, language: string): string {
  const moment = new Date(control === 'date' ? `${text}T12:00` : `2000-01-01T${text}`)
  if (!isPickedMoment(control, text) || Number.isNaN(moment.getTime())) return text
  return control === 'date'
    ? moment.toLocaleDateString(language, { weekday: 'long', month: 'long', day: 'numeric' })
    : moment.toLocaleTimeString(language, { hour: 'numeric', minute: '2-digit' })
}

/** The words to pour, by field. Empty fields are left out. */
export function collectPourValues(
  fields: readonly QuickCreateField[],
  values: Readonly<Record<string, FieldValue>>,
  language = 'en',
): Record<string, string> {
  const wordsOf = ({ key, control }: QuickCreateField) => {
    const { literal = '', binding, link = '' } = values[key] ?? {}
    if (binding) return binding.template || (binding.resolvedName ?? literal).trim()
    // Nobody can press a wall: the address is there to be read.
    const address = link.trim().replace(/^https?:\/\/(www\.)?|\/$/g, '')
    return [inWords(control, literal.trim(), language), address].filter(Boolean).join(' · ')
  }
  const filled = fields.filter((field) => field.control !== 'media' && wordsOf(field))
  return Object.fromEntries(filled.map((field) => [field.key, wordsOf(field)]))
}
