import { loadProjectSlides } from '../projectFolder/project/folderReaders.ts'
import { createDefaultSlideForRole } from '../../content/layouts/defaultRoleLayouts.ts'
import { roleContentSpec } from '../../content/layouts/roleCards.ts'
import { substituteAssignmentsIntoAllVariants } from '../../content/pour/fillText.ts'
import { chunkHighlightTextToBox } from '../../content/pour/flowText.ts'
import { asBullets } from '../../content/pour/kindFields.ts'
import {
  mapFieldsToPourItems,
  rolesTargetedBy,
  type FieldItem,
  type PourFields,
  type UnplacedField,
} from '../../content/pour/pourItems.ts'
import { resizeRepeatUnits, unitCountOf } from '../../content/pour/repeatUnits.ts'
import { resolvePourRole, type RoleSchema } from '../../content/pour/roleSchemas.ts'
import { textBoxesOfRole } from '../../content/pour/roles.ts'
import { textsOverSlides } from '../../content/pour/spreadItems.ts'
import { describeTextSlot } from '../../content/pour/textSlots.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { lendTextFlows, startFromTemplate, type TemplateSlide } from '../../layers/templates/lendTemplate.ts'
import type { PlaceableMedia } from '../projectFolder/assets/placeableMedia.ts'
import { placeMediaInVariants } from '../projectFolder/assets/placeMedia.ts'
import { sameFormat, type CanvasFormat } from '../../model/canvasFormats.ts'
import { declareOnWriteFormats } from '../../model/formatLists.ts'
import { generateUuid } from '../../model/ids.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { getVariantKey, parseVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { pourMediaFields, type MediaFields } from './pourMedia.ts'
import { findRoleTemplate } from './templateChoice.ts'
import { ensurePourFontsReady, textEngine } from './textEngine.ts'

export interface PourRequest extends MediaFields {
  role: string
  schema?: RoleSchema
  fields?: PourFields
  target: { canvasSize: Size; formats?: readonly CanvasFormat[]; languageCode?: string; primaryFormatId?: string }
  tier?: string
  brandTemplates?: readonly { slide: StoreSlide; designRole?: string }[]
  skipBrandTemplates?: boolean
  theme?: { id: string; projectPath: string } | 'program-default' | null
  skipThemeTemplates?: boolean
  loadTemplates?: (projectPath: string) => Promise<readonly StoreSlide[]>
  clearUnfilled?: string | boolean
  droppedMedia?: PlaceableMedia
  groupId?: string
  credits?: unknown[]
}
export type TemplateSource = 'brand' | 'theme' | 'program-default' | 'role-default'
export interface PourResult {
  slides: StoreSlide[]
  templateSource: TemplateSource
  templateSlide: TemplateSlide | null
  /** All of the theme or brand that lent it. */
  siblingTemplates: readonly TemplateSlide[]
  /** What the slides use and the file doesn't list yet. */
  newlyDeclaredFormats: CanvasFormat[]
  unplaced: UnplacedField[]
}

const overlayRoles = ['nameplate', 'broadcast-mask']
const maxNameLength = 60

async function findTemplate(request: PourRequest, role: string, isOverlay: boolean) {
  const { brandTemplates = [], theme, loadTemplates = loadProjectSlides } = request
  const among = (source: TemplateSource, slides: readonly TemplateSlide[]) => {
    const template = findRoleTemplate(slides, role, isOverlay)
    return template ? { source, template, siblings: slides.filter((slide) => !slide.stageOnly) } : null
  }
  const lent = brandTemplates.map(({ slide, designRole }) => ({ ...slide, designRole: designRole ?? slide.designRole }))
  const ofBrand = request.skipBrandTemplates ? null : among('brand', lent)
  if (ofBrand || !theme || (theme !== 'program-default' && request.skipThemeTemplates)) return ofBrand
  if (theme === 'program-default')
    return among(theme, (await import('../../layers/templates/builtInThemes.ts')).getProgramDefaultTemplates())
  try {
    return among('theme', await loadTemplates(theme.projectPath))
  } catch (error) {
    console.warn('[pourSlide] failed to load theme templates', error)
    return null
  }
}

/** The primary variant first. */
function wantedVariants({ target }: PourRequest): Map<VariantKey, Size> {
  const { formats = [], languageCode = 'en', primaryFormatId = formats[0]?.id ?? 'hd' } = target
  const listed = formats.find(({ id }) => sameFormat(id, primaryFormatId))
  const primary = { ...(listed ?? target.canvasSize), id: primaryFormatId }
  const all = [primary, ...formats.filter((format) => format !== listed)]
  return new Map(all.map(({ id, width, height }) => [getVariantKey(languageCode, id, 'main'), { width, height }]))
}

function startVariants(request: PourRequest, role: string, template: TemplateSlide | undefined, themeId?: string) {
  const wanted = wantedVariants(request)
  const plain = (key: VariantKey, size: Size) => createDefaultSlideForRole(role, size, parseVariantKey(key)!)
  const started = template
    ? startFromTemplate(template, wanted, themeId)
    : Object.fromEntries(
        [...wanted].flatMap(([key, size]) =>
          Object.entries(startFromTemplate(plain(key, size), new Map([[key, size]]))),
        ),
      )
  const variants = Object.entries(started).map(([key, variant]): [VariantKey, StoreVariant] => {
    const { layers } = resizeRepeatUnits(variant.layers, unitCountOf(request.fields ?? {}))
    return [key, { ...variant, ...parseVariantKey(key)!, snapshotName: 'Main', createdAt: Date.now(), layers }]
  })
  return Object.fromEntries(variants)
}

/** The items of each slide: the running words go on over as many slides as they need. */
function itemsBySlide(
  items: FieldItem[],
  schema: RoleSchema | undefined,
  layers: readonly Layer[],
  { textFlows }: Pick<StoreSlide, 'textFlows'>,
): FieldItem[][] {
  const running = schema?.streaming ? items.find(({ slot }) => slot === schema.primarySlot) : undefined
  const [box, ...more] = running ? textBoxesOfRole(layers, running.role) : []
  if (!running || !box || running.dataBinding) return [items]
  const slot = describeTextSlot(box, running.role)
  const contents = more.length
    ? textsOverSlides(running, [box, ...more], { measure: textEngine.measure, textFlows })
    : chunkHighlightTextToBox(running.content, slot, schema!.slideRole, textEngine.measure)
  return contents.map((content) => items.with(items.indexOf(running), { ...running, content }))
}

function nameOf({ role, fields = {} }: PourRequest, items: readonly FieldItem[], schema: RoleSchema | undefined) {
  const named = [roleContentSpec(role)?.primaryRole ?? '', 'title', 'text'].map((key) => fields[key])
  const poured = [items.find(({ slot }) => slot === schema?.primarySlot), ...items].map((item) => item?.content)
  const words = [...named, ...poured].find((text) => text?.trim())
  return words?.trim().split('\n', 1)[0]!.slice(0, maxNameLength).trim()
}

/** New slides of a role from named fields, in the brand's, the theme's or a plain template, in every format of a file. */
export async function pourSlide(request: PourRequest): Promise<PourResult> {
  const { slideRole, schema } = request.schema
    ? { ...request.schema, schema: request.schema }
    : resolvePourRole(request.role)
  const isOverlay = request.tier ? request.tier === 'overlay' : overlayRoles.includes(slideRole)
  const { source = 'role-default', template, siblings = [] } = (await findTemplate(request, slideRole, isOverlay)) ?? {}
  const themeId = source === 'theme' && typeof request.theme === 'object' ? request.theme?.id : undefined
  const start = () => startVariants(request, slideRole, template, themeId)
  const first = start()
  await ensurePourFontsReady([{ variants: first }])
  const [primaryKey, { layers, languageCode, formatId }] = Object.entries(first)[0]!
  const unplaced: UnplacedField[] = []
  const items = mapFieldsToPourItems(request.fields ?? {}, schema, layers, unplaced)
  const targetedRoles = schema && rolesTargetedBy(schema, layers)
  const flows = template ? lendTextFlows(template) : {}
  const options = { engine: textEngine, ...flows, clearUnfilled: request.clearUnfilled, targetedRoles }
  const name = nameOf(request, items, schema) || template?.name.replace(/ Template$/, '') || 'New slide'
  const slides = itemsBySlide(items, schema, layers, flows).map((own, order, all): StoreSlide => {
    const assignments = own.map((item) => ({
      ...item,
      ...(slideRole === 'bullets' && item.role === 'body' && asBullets(item.content)),
      autoCreateIfMissing: !item.targetLayerId,
    }))
    const variants = substituteAssignmentsIntoAllVariants(order ? start() : first, primaryKey, assignments, options)
    if (request.droppedMedia) placeMediaInVariants(variants, request.droppedMedia)
    for (const variant of Object.values(variants)) variant.layers = pourMediaFields(variant.layers, request, unplaced)
    return {
      id: generateUuid(),
      name: all.length > 1 ? `${name} (${order + 1})` : name,
      order,
      createdAt: Date.now(),
      designRole: slideRole,
      primaryLanguage: languageCode,
      primaryFormatId: formatId,
      variants,
      layers: variants[primaryKey]!.layers,
      ...flows,
      ...(isOverlay && { tier: 'overlay' }),
      ...(request.groupId && { groupId: request.groupId }),
      ...(request.credits?.length && { credits: request.credits }),
      ...(themeId && { themeRef: { themeId, templateSlideId: template!.id } }),
    }
  })
  const newlyDeclaredFormats = declareOnWriteFormats(first, request.target.formats ?? [])
  return {
    slides,
    templateSource: source,
    templateSlide: template ?? null,
    siblingTemplates: siblings,
    newlyDeclaredFormats,
    unplaced,
  }
}
