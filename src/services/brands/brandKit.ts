import { mapRecords } from '../themes/themeSwatches.ts'
import type { BrandMeta } from './brandRecords.ts'

export const logoRoles = [
  { key: 'primary', title: 'Primary logo', hint: 'The one that you would put on a title slide.' },
  { key: 'mark', title: 'Mark', hint: 'The symbol alone, for corners and lower thirds.' },
  { key: 'light', title: 'Light logo', hint: 'For dark backgrounds and video.' },
  { key: 'dark', title: 'Dark logo', hint: 'For light backgrounds and print.' },
] as const
export const colorSlots = [
  { key: 'primary', label: 'Primary' },
  { key: 'secondary', label: 'Secondary' },
  { key: 'accent', label: 'Accent' },
  { key: 'background', label: 'Background' },
  { key: 'surface', label: 'Surface' },
  { key: 'text', label: 'Text' },
  { key: 'background-dark', label: 'Dark background' },
  { key: 'surface-dark', label: 'Dark surface' },
  { key: 'text-dark', label: 'Text on dark' },
] as const
export const fontRoles = [
  { key: 'heading', label: 'Heading', sample: 'Welcome home', sizePx: 28, weight: 700 },
  { key: 'subheading', label: 'Subheading', sample: 'A place to belong', sizePx: 20, weight: 500 },
  { key: 'body', label: 'Body', sample: 'Join us on Sunday at ten, and stay for coffee.', sizePx: 15, weight: 400 },
] as const
export const gradientSlots = [
  { key: 'primary', label: 'Primary gradient' },
  { key: 'secondary', label: 'Secondary gradient' },
] as const
export const brandPolicies = [
  { id: 'free', label: 'Free to use' },
  { id: 'attribution', label: 'With credit' },
  { id: 'permission', label: 'Ask first' },
] as const
export type LogoRole = (typeof logoRoles)[number]['key']
export type ColorSlot = (typeof colorSlots)[number]['key']
export type FontRole = (typeof fontRoles)[number]['key']
export type GradientSlot = (typeof gradientSlots)[number]['key']

export interface KitRef {
  swatchId: string
}
export interface KitMedia {
  assetRef: KitRef
}
type Slots<Key extends string, Entry> = Partial<Record<Key, Entry>>
type WithExtras = { extras?: Record<string, KitRef> }
/** Each entry points at a swatch of the brand's project. */
export interface BrandKitTokens {
  logos?: Slots<LogoRole, KitMedia>
  photos?: KitMedia[]
  vectors?: Record<string, KitMedia>
  colors?: Slots<ColorSlot, KitRef> & WithExtras
  fonts?: Slots<FontRole, KitRef>
  gradients?: Slots<GradientSlot, KitRef> & WithExtras
  textStyles?: Record<string, KitRef>
  /** What handouts call the church, where that isn't the brand's name. */
  churchName?: string
  icons?: { pack?: string; weight?: string }
}
export const kitSwatchPrefix = 'brandkit-'

export const swatchIdOfEntry = (entry: KitRef | KitMedia | undefined): string | undefined =>
  (entry && 'assetRef' in entry ? entry.assetRef : entry)?.swatchId

/** Every entry by its role path; photos have none. */
function kitEntries(kit: BrandKitTokens): [path: string | null, swatchId: string][] {
  const fixed = <Key extends string>(
    section: string,
    slots: readonly { key: Key }[],
    held: Slots<Key, KitRef | KitMedia> = {},
  ) => slots.map(({ key }) => [`${section}.${key}`, held[key]] as const)
  const named = (section: string, held: Record<string, KitRef | KitMedia> = {}) =>
    Object.entries(held).map(([key, entry]) => [`${section}.${key}`, entry] as const)
  const entries = [
    ...fixed('logos', logoRoles, kit.logos),
    ...(kit.photos ?? []).map((photo) => [null, photo] as const),
    ...named('vectors', kit.vectors),
    ...fixed('colors', colorSlots, kit.colors),
    ...named('colors.extras', kit.colors?.extras),
    ...fixed('fonts', fontRoles, kit.fonts),
    ...fixed('gradients', gradientSlots, kit.gradients),
    ...named('gradients.extras', kit.gradients?.extras),
    ...named('textStyles', kit.textStyles),
  ]
  return entries.flatMap(([path, entry]): [string | null, string][] =>
    swatchIdOfEntry(entry) ? [[path, swatchIdOfEntry(entry)!]] : [],
  )
}
export const listKitSwatchIds = (kit: BrandKitTokens = {}): string[] => kitEntries(kit).map(([, id]) => id)
export const brandRoleBySwatchId = (kit: BrandKitTokens = {}): Map<string, string> =>
  new Map(kitEntries(kit).flatMap(([path, id]) => (path ? [[id, path] as const] : [])))

/** A template as subscribers get it: it names roles, which each of them finds in the brand that is active there. */
export function publishBrandTemplateSlide<Slide>(slide: Slide, kit: BrandKitTokens | undefined): Slide {
  const roles = brandRoleBySwatchId(kit)
  return mapRecords(slide, (record) => {
    const brandRole = (record.source ?? 'project') === 'project' && roles.get(record.swatchId as string)
    return brandRole ? { brandRole } : record
  }) as Slide
}
export const publishBrandTemplateSlides = <Slide extends { designRole?: string }>(
  slides: readonly Slide[],
  kit: BrandKitTokens | undefined,
): Slide[] => slides.map((slide) => (slide.designRole ? publishBrandTemplateSlide(slide, kit) : slide))

export type VersionBump = 'patch' | 'minor' | 'major'
/** What isn't a number counts as 0. */
export function bumpVersion(version: string, bump: VersionBump): string {
  const [major = 0, minor = 0, patch = 0] = version
    .replace(/^v/, '')
    .split('.')
    .map((part) => Number.parseInt(part, 10) || 0)
  return { major: [major + 1, 0, 0], minor: [major, minor + 1, 0], patch: [major, minor, patch + 1] }[bump].join('.')
}
export function withPublishedVersion(
  meta: BrandMeta | undefined,
  { version, notes }: { version: string; notes: string },
): BrandMeta {
  const date = Date.now()
  return {
    name: '',
    owner: '',
    ...meta,
    version,
    updatedAt: date,
    changelog: [...(meta?.changelog ?? []), { version, date, notes }],
  }
}
