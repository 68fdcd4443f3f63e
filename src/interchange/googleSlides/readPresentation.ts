import { mapMediaSpots, collectAssetPaints } from '../../model/mediaSpots.ts'
import { readOrFail } from '../../services/google/googleDriveProvider.ts'
import { googleSlidesHost } from '../../services/google/googleSettings.ts'
import { getAccessToken } from '../../services/google/googleToken.ts'
import { createBackgroundLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import type { ReportProgress } from '../decks/importProgress.ts'
import { noteLoss, type SlideImportResult } from '../decks/slideImport.ts'
import { mapGoogleSlidesPage, pointsOf } from './pageLayers.ts'
import type { Presentation } from './records.ts'

const shorterSide = 1080

async function ask<Answer>(path: string): Promise<Answer> {
  const headers = { Authorization: `Bearer ${await getAccessToken()}` }
  const answer = await fetch(`${googleSlidesHost()}/v1/presentations/${path}`, { headers })
  return readOrFail<Answer>(answer, 'The presentation could not be read')
}

const fetchGoogleSlidesPresentation = (id: string) => ask<Presentation>(encodeURIComponent(id))

/** Of Google's own picture of a page. */
async function getGoogleSlidesPageThumbnailUrl(id: string, pageId: string): Promise<string | undefined> {
  const page = `${encodeURIComponent(id)}/pages/${encodeURIComponent(pageId)}`
  const { contentUrl } = await ask<{ contentUrl?: string }>(`${page}/thumbnail?thumbnailProperties.thumbnailSize=LARGE`)
  return contentUrl
}

function measure({ pageSize }: Presentation) {
  const [across, down] = [pointsOf(pageSize?.width) || 720, pointsOf(pageSize?.height) || 405]
  const scale = shorterSide / Math.min(across, down)
  return { scale, canvasSize: { width: Math.round(across * scale), height: Math.round(down * scale) } }
}

/** Each address once; answers the picture's name among `assets`. The addresses are a stranger's: they get no token. */
function pictureDownloader(assets: Map<string, Blob>) {
  const names = new Map<string, string>()
  return async (address: string | undefined): Promise<string | undefined> => {
    if (!address || !/^https?:/.test(address)) return undefined
    if (names.has(address)) return names.get(address)
    const answer = await fetch(address).catch(() => null)
    const picture = answer?.ok ? await answer.blob().catch(() => null) : null
    if (!picture) return undefined
    const name = `picture ${assets.size + 1}.${/^image\/(\w+)/.exec(picture.type)?.[1] ?? 'png'}`
    assets.set(name, picture)
    names.set(address, name)
    return name
  }
}

/** A page with something that no layer can be lies on Google's picture of it. */
export async function importGoogleSlidesPresentation(id: string, report: ReportProgress): Promise<SlideImportResult> {
  report('Fetching from Google Slides…', 5)
  const presentation = await fetchGoogleSlidesPresentation(id)
  const { scale, canvasSize } = measure(presentation)
  const result: Required<Omit<SlideImportResult, 'context'>> = {
    slides: [],
    assets: new Map(),
    warnings: [],
    losses: new Map(),
  }
  const downloadPictureAsReference = pictureDownloader(result.assets)
  const downloadPageThumbnail = (pageId: string) =>
    getGoogleSlidesPageThumbnailUrl(id, pageId).then(downloadPictureAsReference, () => undefined)
  for (const [index, page] of (presentation.slides ?? []).entries()) {
    const lose = (loss: string) => noteLoss(result.losses, loss, index + 1)
    const { layers, unmapped, backgroundColor, hasThemeBackground, backgroundImageUrl } = mapGoogleSlidesPage(
      page,
      scale,
    )
    result.warnings.push(...unmapped.map((reason) => `slide ${index + 1}: ${reason}`))
    const names = new Map<string | undefined, string | undefined>()
    for (const { src } of layers.flatMap((layer) => collectAssetPaints(layer)))
      names.set(src, await downloadPictureAsReference(src))
    const needsThumbnailFallback = unmapped.length > 0
    const src = await (needsThumbnailFallback
      ? downloadPageThumbnail(page.objectId)
      : downloadPictureAsReference(backgroundImageUrl))
    if (needsThumbnailFallback && !src)
      result.warnings.push(
        `slide ${index + 1}: could not render a flattened fallback thumbnail; unsupported content will show as missing`,
      )
    if (needsThumbnailFallback)
      lose(
        src
          ? 'flattened into a background picture, which also shows the words'
          : 'tables, videos or special shapes are missing',
      )
    else if (hasThemeBackground) lose("the theme's background is white")
    if ([...names.values()].includes(undefined) || (backgroundImageUrl && !src))
      lose('pictures could not be downloaded')
    const ground = createBackgroundLayer({
      canvasSize,
      ...(src ? { kind: 'image', src } : { kind: 'color', color: backgroundColor }),
    })
    const fetched = layers.map((layer) =>
      mapMediaSpots(layer, (media) => ({ ...media, src: names.get(media.src) ?? media.src })),
    )
    result.slides.push({ name: `Slide ${index + 1}`, canvasSize, backgroundColor, layers: [ground, ...fetched] })
  }
  return result
}
