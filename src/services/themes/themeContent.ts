import type { Swatch } from '../../fills/swatchRef.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { sha256Hex } from '../../model/digest.ts'
import type { HeskFile, HeskSlide, ProjectManifest } from '../../model/records.ts'
import { parseVariantKey } from '../../model/variantKeys.ts'
import { readLocal, writeLocal } from '../app/localValues.ts'
import { forgetProjectSlides } from '../projectFolder/project/folderReaders.ts'
import { getManifestStore, manifestPlace } from '../projectFolder/project/manifestStore.ts'
import { joinProjectPorts } from '../projectFolder/project/projectPorts.ts'
import { readSwatches, type SwatchMap } from '../projectFolder/project/swatchesFile.ts'
import { hostFs } from '../projectFolder/project/workspaceFolders.ts'
import { DesktopStorageBackend } from '../projectFolder/storage/desktopStorageBackend.ts'
import { renameThemeDesignation } from './themeDesignationRegistry.ts'
import { usualThemeId, type Theme, type ThemeBrand, type ThemeProjectFields } from './themeRecords.ts'

export const templatesFile = 'Templates.hesk'
export type ThemeManifest = ProjectManifest & ThemeProjectFields

/** The formats of a theme's slides: the one that most of them are made for first. */
export function themeFormatsFromSlides(slides: readonly HeskSlide[]): string[] {
  const counts = new Map<string, number>()
  for (const { primaryFormatId: id } of slides) if (id) counts.set(id, (counts.get(id) ?? 0) + 1)
  const usual = [...counts].toSorted((a, b) => b[1] - a[1])[0]?.[0]
  const used = slides.flatMap((slide) => Object.keys(slide.variants).map((key) => parseVariantKey(key)?.formatId))
  return [...new Set([usual, ...used])].filter((id) => id !== undefined && id !== '') as string[]
}
export function fileFormats(slides: readonly HeskSlide[]): Partial<Pick<HeskFile, 'formats' | 'availableFormats'>> {
  const formats = themeFormatsFromSlides(slides)
  if (!formats.length) return {}
  return { formats, availableFormats: formats.flatMap((id) => getCanvasFormat(id) ?? []) }
}

const digestOf = (value: unknown) => sha256Hex(new TextEncoder().encode(JSON.stringify(value ?? null))).slice(0, 16)
export const digestThemeSlides = (slides: readonly unknown[]): string => digestOf(slides)
export const digestThemeStyle = (brand: ThemeBrand | undefined, swatches: readonly Swatch[]): string =>
  digestOf([brand, swatches])
export const styleDigestKey = 'style'

/** The revision lists a digest for each part of the theme, so that one part can be renewed without reading the others. */
export function updateThemeContentRevision(manifest: ThemeManifest, digests: Record<string, string>): string {
  const known = (manifest.themeContentRevision ?? '').split(';').flatMap((part) => {
    const at = part.lastIndexOf('=')
    return at > 0 ? [[part.slice(0, at), part.slice(at + 1)] as const] : []
  })
  const all = Object.entries({ ...Object.fromEntries(known), ...digests }).toSorted(([a], [b]) => (a < b ? -1 : 1))
  manifest.themeContentRevision = all.map(([name, digest]) => `${name}=${digest}`).join(';')
  return manifest.themeContentRevision
}

export const themeFolder = (projectPath: string) => new DesktopStorageBackend(projectPath)
export const themeManifests = (projectPath: string) => getManifestStore(manifestPlace(themeFolder(projectPath)))

export async function loadThemeSwatches(projectPath: string): Promise<SwatchMap> {
  if (!hostFs()) return {}
  return (await readSwatches(themeFolder(projectPath)))?.swatches ?? {}
}

/** A theme's templates, brand or swatches changed on the disk. */
export const invalidateThemeProjectCache = (projectPath: string): void => forgetProjectSlides(projectPath)

let themeIds: ReadonlySet<string> = new Set()
const originsKey = 'hesk-editor-theme-origins'
/** Which built-in theme an id stands for, also one that this computer knew in another workspace or before a new start. */
export const themeOriginMap = (): Readonly<Record<string, string>> => readLocal(originsKey) ?? {}

/** The themes that the window knows: saving a file of one of them renews its revision. */
export function recordThemeOrigins(themes: readonly Pick<Theme, 'id' | 'foundationalKey'>[]): void {
  themeIds = new Set(themes.map(({ id }) => id))
  const known = themeOriginMap()
  const fresh = themes.filter(({ id, foundationalKey: key }) => key && known[id] !== key)
  if (fresh.length)
    writeLocal(originsKey, { ...known, ...Object.fromEntries(fresh.map((one) => [one.id, one.foundationalKey])) })
}
/** The listed theme that another copy's id means; null for one that is listed itself, and for one that nobody knows. */
export function localThemeOf(themeId: string, themes: readonly Theme[]): string | null {
  const origin = themeOriginMap()[themeId]
  if (!origin || themes.some(({ id }) => id === themeId)) return null
  return themes.find(({ foundationalKey }) => foundationalKey === origin)?.id ?? null
}
/** The theme that a project's choice means here. The usual one stands in for one that only another computer has. */
export const themeHere = (themeId: string | null | undefined, themes: readonly Theme[]): string | null =>
  (themes.some(({ id }) => id === themeId) ? themeId : themeId && localThemeOf(themeId, themes)) || usualThemeId(themes)

joinProjectPorts({
  themes: {
    isThemeProjectId: (id) => themeIds.has(id),
    healThemeMarkers(manifest) {
      if (typeof manifest.foundationalKey !== 'string' || manifest.themeUserModified === true) return false
      manifest.themeUserModified = true
      return true
    },
    invalidateThemeProjectCache,
    digestThemeSlides,
    updateThemeContentRevision: (manifest, digests) => updateThemeContentRevision(manifest as ThemeManifest, digests),
    async afterThemeFileWrite(folder, fileName, slides) {
      await themeManifests(folder)
        .change((manifest) => {
          if (themeIds.has(manifest.id)) {
            updateThemeContentRevision(manifest as ThemeManifest, { [fileName]: digestThemeSlides(slides) })
          }
          if (typeof manifest.foundationalKey === 'string') manifest.themeUserModified = true
        })
        .catch(() => {})
    },
    notifyThemeFolderChanged: invalidateThemeProjectCache,
    renameThemeDesignation,
  },
})
