import { slotOfKey } from '../../content/pour/roleSchemas.ts'
import { normalizeRoleId } from '../../content/pour/roles.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { getRoles } from '../projectFolder/library/roles/rolesRegistry.ts'
import { isRecord } from '../../model/equality.ts'

export interface RoleIssue {
  level: 'error' | 'warning' | 'note'
  code: 'missing-role' | 'unknown-role' | 'media-without-fill' | 'binding-without-connection' | 'no-heading'
  message: string
  slideId: string
  slideName: string
  layerId?: string
  layerName?: string
}
export type RoleCheck = Record<'errors' | 'warnings' | 'notes', RoleIssue[]>
interface CheckedSlide {
  id: string
  name: string
  designRole?: string | undefined
  layers: readonly Layer[]
}
type Finding = Pick<RoleIssue, 'level' | 'code' | 'message'>

/** Roles that say what a layer is, without anything being poured into it. */
const plainRoles = ['background', 'scrim', 'logo', 'decoration', 'credit', 'site-chrome']
/** Slides of these roles are whole without a heading. */
const HEADING_OPTIONAL_DESIGN_ROLES = new Set(
  'lyrics scripture quote key_point call-and-response image question broadcast-mask takeaway-closing blank'.split(' '),
)

const findRole = (role: string) =>
  getRoles().find(({ kind, id, aliases }) => kind === 'layer' && (id === role || aliases?.includes(role)))
const isKnownRole = (role: string) => Boolean(findRole(role) ?? slotOfKey(role)) || plainRoles.includes(role)
const layerTypeTakesRole = ({ type }: Layer) => type === 'text' || type === 'image'
const layerHasFill = (layer: Layer) => Boolean(layer.image) || getLayerFills(layer).length > 0
/** As a bound value, or as a name in braces among its words. */
function layerHasLiveBinding({ text }: Layer): boolean {
  const content: unknown = text?.content
  if (isRecord(content) && ('binding' in content || 'variable' in content)) return true
  return /\{[\w.-]+:[^{}"]+\}/.test(JSON.stringify(content ?? ''))
}
const roleOf = ({ role }: Layer) => (typeof role === 'string' ? normalizeRoleId(role.trim().toLowerCase()) : '')

function checkLayer(layer: Layer, name: string): Finding | null {
  const role = roleOf(layer)
  const warn = (code: Finding['code'], message: string): Finding => ({ level: 'warning', code, message })
  if (!role) {
    const message = `${name} has no role — it will not be poured or found by search.`
    return layerTypeTakesRole(layer) ? warn('missing-role', message) : null
  }
  if (!isKnownRole(role))
    return { level: 'error', code: 'unknown-role', message: `${name} has an unrecognized role "${layer.role}".` }
  const slot = findRole(role)?.slot ?? role
  if (slot === 'media' && !layerHasFill(layer))
    return warn('media-without-fill', `${name} is a ${role} role with no fill.`)
  if (slot === 'timer' && !layerHasLiveBinding(layer))
    return warn('binding-without-connection', `${name} is a ${role} role with no live binding.`)
  return null
}

function checkSlide({ id: slideId, name: slideName, designRole = '', layers }: CheckedSlide): RoleIssue[] {
  const shown = layers.filter((layer) => layer.visible !== false)
  const issues = shown.flatMap((layer): RoleIssue[] => {
    const layerName = layer.name || 'Layer'
    const finding = checkLayer(layer, layerName)
    return finding ? [{ ...finding, slideId, slideName, layerId: layer.id, layerName }] : []
  })
  if (!shown.some((layer) => roleOf(layer) === 'heading') && !HEADING_OPTIONAL_DESIGN_ROLES.has(designRole))
    issues.push({ level: 'note', code: 'no-heading', message: `${slideName} has no heading.`, slideId, slideName })
  return issues
}

/** A submitted design is also a theme: other churches pour their words into its layers by role. */
export function validateThemeRoles(slides: readonly CheckedSlide[]): RoleCheck {
  const issues = slides.flatMap(checkSlide)
  const of = (level: RoleIssue['level']) => issues.filter((issue) => issue.level === level)
  return { errors: of('error'), warnings: of('warning'), notes: of('note') }
}
