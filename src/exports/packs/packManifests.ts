import type { Size } from '../../layers/mask.ts'
import { buildDownloadsManifest, type ExportFile, type FormatFile } from '../../services/packs/downloadsManifest.ts'
import { packAddress } from '../../services/packs/packAddresses.ts'
import { bundlePathOf, parsePsdZipName, sanitizePackFileName } from '../../services/packs/packLayout.ts'
import { exportFileName, exportFolderPath } from '../exportNames.ts'
import type { OfferedFormat } from '../offeredFormats.ts'
import { nameContextOf, namedSlides, previewPathOf, type PackSlides } from './packSlides.ts'

type Sizes = ReadonlyMap<string, number>
export interface FeaturedImages {
  primary?: string | undefined
  byFormat?: Record<string, string>
}
interface ListingInput {
  pack: PackSlides
  slug: string
  title: string
  /** Of every file that is uploaded, by its path. */
  sizes: Sizes
  fonts: readonly { family: string }[]
  featuredImages: FeaturedImages
}

/** The website's manifest names pictures from `previews/`. */
const belowPreviews = (path: string) => path.replace(/^previews\//, '')
const webFontAddress = (family: string) => `https://fonts.googleapis.com/css2?${new URLSearchParams({ family })}`

function listPreviewSlides({ pack, sizes }: ListingInput, format: OfferedFormat) {
  return namedSlides(pack).flatMap((slide) => {
    const [title, notext, hero] = [
      previewPathOf(pack, format, slide, 'preview'),
      previewPathOf(pack, format, slide, 'preview', 'notext'),
      previewPathOf(pack, format, slide, 'hero'),
    ].map((path) => (sizes.has(path) ? belowPreviews(path) : undefined))
    return title ? [{ number: slide.slideNumber, slideId: slide.slideId, title, notext, hero }] : []
  })
}

interface WebsiteManifest {
  projectId: string
  projectName: string
  slug: string
  cdnBase: string
  formats: Record<string, { dimensions: Size; slides: ReturnType<typeof listPreviewSlides> }>
  languages: string[]
  fonts: { family: string; url: string }[]
  hasProPresenter: boolean
  submission: { status: 'pending'; submittedAt: string }
  featuredImages?: FeaturedImages
}

/** `previews/manifest.json`: which pictures the pack's web page shows. It names only those that are there. */
function buildWebsiteManifest(input: ListingInput, hasProPresenter: boolean): WebsiteManifest {
  const { pack, slug, fonts, featuredImages: chosen } = input
  const formats = pack.formats.map(({ format }) => ({ format, slides: listPreviewSlides(input, format) }))
  const featured = formats.flatMap(({ format: { id }, slides }) => {
    const path = chosen.byFormat?.[id] ?? slides[0]?.hero
    return path ? [[id, belowPreviews(path)] as const] : []
  })
  const primary = chosen.primary ? belowPreviews(chosen.primary) : featured[0]?.[1]
  const entryOf = ({ format, slides }: (typeof formats)[number]) =>
    [format.folderSlug || format.id, { dimensions: { width: format.width, height: format.height }, slides }] as const
  return {
    projectId: pack.manifest.id,
    projectName: pack.manifest.name,
    slug,
    cdnBase: packAddress(slug),
    formats: Object.fromEntries(formats.map(entryOf)),
    languages: pack.manifest.settings.availableLanguages.map(({ code }) => code),
    fonts: fonts.map(({ family }) => ({ family, url: webFontAddress(family) })),
    hasProPresenter,
    submission: { status: 'pending', submittedAt: new Date().toISOString() },
    ...(primary && { featuredImages: { primary, byFormat: Object.fromEntries(featured) } }),
  }
}

/** One file for each slide, format and variant, by the names that the exports of these slides have. */
function collectExportFiles({ pack, sizes }: ListingInput): ExportFile[] {
  return pack.formats.flatMap(({ format, slides }) => {
    const folder = exportFolderPath(pack.hasMultipleLanguages, true, pack.language, { ...format })
    return slides.flatMap((slide) =>
      (['title', 'notext'] as const).flatMap((variant) => {
        const { slideNumber } = slide
        const path = (['jpg', 'png', 'webp'] as const)
          .map((extension) =>
            exportFileName(pack.manifest.name, format.id, slideNumber, variant, extension, nameContextOf(pack, slide)),
          )
          .map((name) => `${folder}/${name}`)
          .find((candidate) => sizes.has(candidate))
        return path
          ? [{ path, format: format.id, slideNumber, isNoText: variant === 'notext', size: sizes.get(path)! }]
          : []
      }),
    )
  })
}

function listProgramFiles({ pack, sizes }: ListingInput): { psdFiles: FormatFile[]; propresenterFiles: FormatFile[] } {
  const formatIds = pack.formats.map(({ format }) => format.id)
  const files = [...sizes].map(([path, size]) => ({ path, size }))
  const psdFiles = files.flatMap((file) => {
    const named = /^psd\/[^/]+$/.test(file.path) ? parsePsdZipName(file.path.slice('psd/'.length), formatIds) : null
    // The archives of the project's other files are uploaded, but the pack offers those of one.
    return named?.fileSlug === sanitizePackFileName(pack.outputName) ? [{ ...file, formatId: named.formatId }] : []
  })
  // By their names: those from before the project was renamed show older slides.
  const propresenterFiles = formatIds.flatMap((formatId) => {
    const path = bundlePathOf(`${pack.manifest.name}_${formatId}`)
    return sizes.has(path) ? [{ formatId, path, size: sizes.get(path)! }] : []
  })
  return { psdFiles, propresenterFiles }
}

/** The two lists that go with a design pack. */
export function buildPackListings(input: ListingInput) {
  const { pack, slug, title } = input
  const programs = listProgramFiles(input)
  const websiteManifest = buildWebsiteManifest(input, programs.propresenterFiles.length > 0)
  const formatDefinitions = pack.formats.map(({ format }) => format)
  const exportFiles = collectExportFiles(input)
  const downloads = buildDownloadsManifest({
    slug,
    projectName: title,
    exportFiles,
    formatDefinitions,
    languages: websiteManifest.languages,
    ...programs,
  })
  return { websiteManifest, downloads }
}
