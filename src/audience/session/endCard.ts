import type { SessionSettings } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { EndCard } from '../../services/orvane/client/index.ts'
import { withoutLocalAddresses } from '../../services/orvane/delivery/localAddresses.ts'
import { withinServiceLimit } from '../../services/orvane/snapshot/serviceLimit.ts'
import { variantKeyFor } from '../../services/orvane/snapshot/variants.ts'
import { logFailure } from './access.ts'
import { buildDeckSnapshot, readDeck, runtimeScreenFormatIdsFor, type Deck } from './decks.ts'
import { resolveMedia } from './media.ts'

const { getState } = useEditorStore
/** Ending a session never waits longer for its card's pictures. */
const MEDIA_LIMIT_MS = 8000

async function buildEndCard(
  { mode, loopMs, fileId, fileName, projectId }: SessionSettings['endCard'],
  { awaitVideo = false } = {},
) {
  const deck = mode !== 'blank' && fileId ? await readDeck({ fileId, projectId }) : null
  if (!deck) return null
  const screenFormatIds = runtimeScreenFormatIdsFor()
  const snapshot = await buildDeckSnapshot(deck, { runtimeScreenFormatIds: screenFormatIds })
  const pointers = snapshot.slides.flatMap((slide) => {
    const variantId = variantKeyFor(slide, snapshot.phoneFormatId)
    return variantId ? [{ slideId: slide.id, variantId }] : []
  })
  const card: EndCard = { mode, snapshot, pointers, loopMs, sourceFileId: fileId, sourceFileName: fileName }
  const media = resolveMedia(snapshot, deck.projectPath, { screenFormatIds, awaitVideo })
  return { deck, card, media: media.catch(logFailure('[ov] end card media pass failed:')) }
}

/** Sends the card's media while the session runs: at the end they are found there. */
export const prebuildEndCard = (): void =>
  void buildEndCard(getState().ovSessionSettings.endCard, { awaitVideo: true }).catch(() => {})

type BuiltEndCard = NonNullable<Awaited<ReturnType<typeof buildEndCard>>>
async function resolveEndCardMedia({ card, media: sending }: BuiltEndCard): Promise<EndCard> {
  const media = await Promise.race([sending, new Promise<void>((resolve) => setTimeout(resolve, MEDIA_LIMIT_MS))])
  if (!media) toastService.warning('End card image couldn’t be sent in time — ending without it')
  else if (media.failures.length > media.fontFailures.length)
    toastService.warning('End card image couldn’t be sent — ending without it')
  const snapshot = withinServiceLimit(withoutLocalAddresses(media?.snapshot ?? card.snapshot), undefined)
  const isSent = ({ slideId }: { slideId: string }) => snapshot.slides.some(({ id }) => id === slideId)
  return { ...card, snapshot, pointers: card.pointers.filter(isSent) }
}

/**
 * What phones show after the end; null for nothing. It is built anew, as its file may have been edited since. A clip that
 * has not arrived by then stays a picture.
 */
export async function finishEndCard(): Promise<{ deck: Deck; card: EndCard } | null> {
  const built = await buildEndCard(getState().ovSessionSettings.endCard).catch(
    logFailure('[ov] end-card build failed (ending without it):'),
  )
  return built ? { deck: built.deck, card: await resolveEndCardMedia(built) } : null
}
