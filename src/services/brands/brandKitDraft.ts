import type { GradientFill } from '../../fills/fill.ts'
import type { Swatch, SwatchKind } from '../../fills/swatchRef.ts'
import { normalizeFontFamily } from '../../layers/swatches/literalValues.ts'
import { assetHashOf } from '../projectFolder/assets/mediaSwatches.ts'
import type { SwatchMap } from '../projectFolder/project/swatchesFile.ts'
import {
  colorSlots,
  fontRoles,
  gradientSlots,
  kitSwatchPrefix,
  listKitSwatchIds,
  logoRoles,
  swatchIdOfEntry,
  type BrandKitTokens,
  type ColorSlot,
  type FontRole,
  type GradientSlot,
  type KitMedia,
  type KitRef,
  type LogoRole,
} from './brandKit.ts'
import type { BrandManifest, BrandMeta, BrandSharingTerms } from './brandRecords.ts'

export interface DraftMedia {
  swatchId: string
  assetHash: string
  name: string
}
export interface DraftFont {
  family: string
  weight?: number | undefined
}
/** The kit while it is edited. Of it only the imported pictures are in the project before it is saved. */
export interface BrandKitDraft {
  name: string
  owner: string
  description: string
  logos: Partial<Record<LogoRole, DraftMedia>>
  vectors: DraftMedia[]
  photos: DraftMedia[]
  colors: Partial<Record<ColorSlot, string>>
  colorRecipes?: Partial<Record<ColorSlot, Record<string, unknown>>>
  colorExtras: { hex: string; name: string }[]
  gradients: Partial<Record<GradientSlot, GradientFill>>
  gradientExtras: { value: GradientFill; name: string }[]
  fonts: Partial<Record<FontRole, DraftFont>>
  sharing: Omit<BrandSharingTerms, 'consentAffirmedAt'> & { consentAffirmed: boolean }
  /** Those that the kit doesn't keep are not lent to subscribers. */
  sessionImports?: string[]
}

const mapSlots = <Key extends string, Value>(slots: readonly { key: Key }[], find: (key: Key) => Value | undefined) =>
  Object.fromEntries(slots.flatMap(({ key }) => [[key, find(key)]].filter(([, value]) => value))) as Partial<
    Record<Key, Value>
  >

/** Entries whose swatch is gone are left out. */
export function brandKitToDraft(meta: BrandMeta | undefined, swatches: SwatchMap): BrandKitDraft {
  const { name = '', owner = '', description = '', kit = {}, sharing } = meta ?? {}
  const find = (kind: SwatchKind, entry: KitRef | KitMedia | undefined) =>
    [swatches[swatchIdOfEntry(entry) ?? '']].find((swatch) => swatch?.kind === kind)
  const media = (entry: KitMedia | undefined): DraftMedia | undefined => {
    const swatch = find('media', entry)
    const assetHash = swatch && assetHashOf(swatch)
    return assetHash ? { swatchId: swatch.id, assetHash, name: swatch.name } : undefined
  }
  const extras = (kind: SwatchKind, held: Record<string, KitRef> = {}, word: string) =>
    Object.values(held)
      .flatMap((entry) => find(kind, entry) ?? [])
      .map((swatch, at) => ({ value: swatch.value, name: swatch.name || `${word} ${at + 1}` }))
  const {
    usagePolicy = 'free',
    attributionText = '',
    rightsStatement = '',
    contact = '',
    consentAffirmedAt,
  } = sharing ?? {}
  return {
    name,
    owner,
    description,
    logos: mapSlots(logoRoles, (key) => media(kit.logos?.[key])),
    vectors: Object.values(kit.vectors ?? {}).flatMap((entry) => media(entry) ?? []),
    photos: (kit.photos ?? []).flatMap((entry) => media(entry) ?? []),
    colors: mapSlots(colorSlots, (key) => find('color', kit.colors?.[key])?.value as string | undefined),
    colorRecipes: mapSlots(colorSlots, (key) => find('color', kit.colors?.[key])?.recipe),
    colorExtras: extras('color', kit.colors?.extras, 'Extra').map(({ value, ...extra }) => ({
      ...extra,
      hex: value as string,
    })),
    gradients: mapSlots(
      gradientSlots,
      (key) => find('gradient', kit.gradients?.[key])?.value as GradientFill | undefined,
    ),
    gradientExtras: extras('gradient', kit.gradients?.extras, 'Gradient') as BrandKitDraft['gradientExtras'],
    fonts: mapSlots(fontRoles, (key) =>
      [find('font', kit.fonts?.[key])?.value as DraftFont | undefined].find((font) => font?.family),
    ),
    sharing: { usagePolicy, attributionText, rightsStatement, contact, consentAffirmed: Boolean(consentAffirmedAt) },
  }
}

export interface SaveKitContext {
  now?(): number
  getSwatches(): SwatchMap
  addSwatch(swatch: Swatch): void
  updateSwatch(id: string, patch: Partial<Swatch>): void
  loadProject(): Promise<BrandManifest | null>
  persistSwatches(): Promise<void>
  updateProject(fields: Partial<BrandManifest>): Promise<unknown>
}

const familyOf = (value: unknown) => normalizeFontFamily((value as DraftFont | null)?.family)?.toLowerCase()
/** Keys of their own for named entries; a dot in one would be read as a step of its role path. */
function keyMaker(word: string): (name: string, at: number) => string {
  const taken = new Set<string>()
  return (name, at) => {
    const plain =
      name
        .toLowerCase()
        .match(/[\p{L}\p{N}]+/gu)
        ?.join('-') ?? `${word}-${at + 1}`
    let key = plain
    for (let count = 2; taken.has(key); count++) key = `${plain}-${count}`
    taken.add(key)
    return key
  }
}

function swatchWriter(context: SaveKitContext, now: number) {
  const upsert = (key: string, given: Pick<Swatch, 'kind' | 'name' | 'value'>, recipe?: Swatch['recipe']): KitRef => {
    const id = kitSwatchPrefix + key
    const { recipe: _former, ...known } = context.getSwatches()[id] ?? {
      permissions: { editable: true, replaceable: true },
      createdAt: now,
    }
    context.addSwatch({ ...known, ...given, id, pinned: true, lastModified: now, ...(recipe && { recipe }) })
    return { swatchId: id }
  }
  const pin = ({ swatchId, name }: DraftMedia): KitMedia => {
    context.updateSwatch(swatchId, { pinned: true, ...(name.trim() && { name: name.trim() }) })
    return { assetRef: { swatchId } }
  }
  /** Roles of one family and weight share a swatch. With two weights in one, the heading would lose its own. */
  const written = new Map<string, KitRef>()
  const font = (key: FontRole, { family, weight }: DraftFont): KitRef => {
    const [value, face] = [{ family, ...(weight && { weight }) }, `${familyOf({ family })} ${weight}`]
    const isFree = ({ id }: Swatch) =>
      !id.startsWith(kitSwatchPrefix) && ![...written.values()].some(({ swatchId }) => swatchId === id)
    const known = Object.values(context.getSwatches()).find(
      (swatch) => swatch.kind === 'font' && familyOf(swatch.value) === familyOf(value) && isFree(swatch),
    )
    if (known && !written.has(face)) context.updateSwatch(known.id, { value, pinned: true })
    if (!written.has(face))
      written.set(face, known ? { swatchId: known.id } : upsert(`font-${key}`, { kind: 'font', name: family, value }))
    return written.get(face)!
  }
  return { upsert, pin, font }
}

function writeKit(draft: BrandKitDraft, { upsert, pin, font }: ReturnType<typeof swatchWriter>): BrandKitTokens {
  const labelled = <Key extends string>(
    kind: SwatchKind,
    slots: readonly { key: Key; label: string }[],
    values: Partial<Record<Key, unknown>>,
    recipes: Partial<Record<Key, Swatch['recipe']>> = {},
  ) =>
    mapSlots(slots, (key) =>
      values[key]
        ? upsert(
            `${kind}-${key}`,
            { kind, name: slots.find((slot) => slot.key === key)!.label, value: values[key] },
            recipes[key],
          )
        : undefined,
    )
  const extras = (
    kind: SwatchKind,
    list: readonly { name: string; value: unknown }[],
    word: string,
    unnamed: string,
  ) => {
    const keyOf = keyMaker(word)
    const entries = list.map(({ name, value }, at) => {
      const key = keyOf(name, at)
      return [
        key,
        upsert(`${kind}-extra-${key}`, { kind, name: name.trim() || `${unnamed} ${at + 1}`, value }),
      ] as const
    })
    return entries.length ? { extras: Object.fromEntries(entries) } : {}
  }
  const markKey = keyMaker('mark')
  const colorExtras = draft.colorExtras.map(({ hex, name }) => ({ name, value: hex }))
  return {
    colors: {
      ...labelled('color', colorSlots, draft.colors, draft.colorRecipes),
      ...extras('color', colorExtras, 'extra', 'Brand Extra'),
    },
    gradients: {
      ...labelled('gradient', gradientSlots, draft.gradients),
      ...extras('gradient', draft.gradientExtras, 'gradient', 'Brand Gradient Extra'),
    },
    fonts: mapSlots(fontRoles, (key) => (draft.fonts[key]?.family ? font(key, draft.fonts[key]) : undefined)),
    logos: mapSlots(logoRoles, (key) => draft.logos[key] && pin(draft.logos[key])),
    ...(draft.vectors.length && {
      vectors: Object.fromEntries(draft.vectors.map((mark, at) => [markKey(mark.name, at), pin(mark)])),
    }),
    ...(draft.photos.length && { photos: draft.photos.map(pin) }),
  }
}

/** Writes the kit into the project's swatches and makes the project a brand. What the draft doesn't edit stays. */
export async function saveBrandKit(draft: BrandKitDraft, context: SaveKitContext): Promise<BrandMeta> {
  const now = context.now?.() ?? Date.now()
  const { description: _former, ...previous }: Partial<BrandMeta> = (await context.loadProject())?.brandMeta ?? {}
  const { vectors: _vectors, photos: _photos, ...untouched } = previous.kit ?? {}
  const kit = { ...untouched, ...writeKit(draft, swatchWriter(context, now)) }
  const kept = listKitSwatchIds(kit)
  for (const id of [...(draft.sessionImports ?? []), ...listKitSwatchIds(previous.kit)])
    if (!kept.includes(id) && context.getSwatches()[id]?.pinned) context.updateSwatch(id, { pinned: false })
  await context.persistSwatches()
  const { consentAffirmed, ...terms } = draft.sharing
  const consent = consentAffirmed && {
    consentAffirmedAt: previous.sharing?.consentAffirmedAt ?? new Date(now).toISOString(),
  }
  const [name, owner, description] = [draft.name.trim(), draft.owner.trim(), draft.description.trim()]
  const brandMeta = {
    version: '1.0.0',
    changelog: [],
    ...previous,
    name,
    owner,
    ...(description && { description }),
    updatedAt: now,
    kit,
    sharing: { ...terms, ...consent },
  }
  await context.updateProject({ isBrand: true, brandMeta })
  return brandMeta
}

/** Pinned swatches that subscribers get beside the kit. */
export function otherPinnedSwatches(draft: BrandKitDraft, swatches: SwatchMap): Swatch[] {
  const media = [...Object.values(draft.logos), ...draft.vectors, ...draft.photos].map(({ swatchId }) => swatchId)
  const families = Object.values(draft.fonts).map(familyOf)
  return Object.values(swatches).filter(
    ({ id, kind, value, pinned }) =>
      pinned &&
      !media.includes(id) &&
      !id.startsWith(kitSwatchPrefix) &&
      !(kind === 'font' && families.includes(familyOf(value))),
  )
}
