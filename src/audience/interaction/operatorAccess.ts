import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { HeskFile } from '../../model/records.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import * as service from '../../services/orvane/client/index.ts'
import { buildPresenterPayload } from '../../services/orvane/delivery/presenterPayload.ts'
import { isSessionLive, isStillLive, liveAccess, logFailure } from '../session/access.ts'
import { listServiceRows, readRunsheetPresentation } from '../session/decks.ts'

const { getState, setState } = useEditorStore

async function findPresentationFile(fileId: string): Promise<HeskFile | undefined> {
  const { ovcLiveSlide, ovcActivePresentationFile } = getState()
  const row = listServiceRows().find((one) => one.fileId === fileId)
  return (
    [ovcLiveSlide?.file, ovcActivePresentationFile].find((file) => file?.id === fileId) ??
    (row && (await readRunsheetPresentation(row))?.file)
  )
}

async function sendPresenterNotes(fileId: string): Promise<void> {
  try {
    const file = await findPresentationFile(fileId)
    if (!file) throw new Error('presentation not found')
    await service.putPresenterPayload(liveAccess(), fileId, buildPresenterPayload(file))
  } catch (error) {
    logFailure('[ov] presenter payload prepare failed for grant mint:')(error)
    throw new Error("Couldn't prepare notes for this presentation. Try again.", { cause: error })
  }
}

/** A failure stays in the store, where the settings show it. */
async function changeTokens(change: (access: service.SessionAccess) => Promise<Partial<ReturnType<typeof getState>>>) {
  if (!isSessionLive()) return
  const access = liveAccess()
  setState({ ovOperatorTokensStatus: 'loading', ovOperatorTokensError: null })
  const changed = await change(access).then(
    (fields) => ({ ...fields, ovOperatorTokensStatus: 'ready' as const }),
    (error: unknown) => ({ ovOperatorTokensStatus: 'error' as const, ovOperatorTokensError: errorText(error) }),
  )
  if (isStillLive(access.sessionId)) setState(changed)
}

/** A link with which a speaker moves the slides from a phone; with a file, its notes go along. */
export const ovMintOperatorToken = (grant: { fileId?: string; label?: string } = {}): Promise<void> =>
  changeTokens(async (access) => {
    if (grant.fileId) await sendPresenterNotes(grant.fileId)
    const minted = await service.mintOperatorToken(access, grant)
    return { ovOperatorTokens: [...getState().ovOperatorTokens, minted.grant], ovLastMintedOperatorToken: minted }
  })
export const ovRefreshOperatorTokens = (): Promise<void> =>
  changeTokens(async (access) => {
    const { tokens, scopes } = await service.listOperatorTokens(access)
    return { ovOperatorTokens: tokens, ovOperatorScopes: scopes }
  })
export const ovRevokeOperatorToken = (grantId: string): Promise<void> =>
  changeTokens(async (access) => {
    await service.revokeOperatorToken(access, grantId)
    const { ovOperatorTokens: tokens, ovLastMintedOperatorToken: last } = getState()
    return {
      ovOperatorTokens: tokens.filter(({ id }) => id !== grantId),
      ovLastMintedOperatorToken: last?.grant.id === grantId ? null : last,
    }
  })

export async function ovRefreshAllDevices(): Promise<void> {
  try {
    await service.refreshDevices(liveAccess())
    toastService.success('Asked every device to reload')
  } catch (error) {
    if (service.statusOf(error) === 404) toastService.info("This Orvane server doesn't support refresh yet")
    else {
      logFailure('[ov] refresh devices failed')(error)
      toastService.error(`The devices could not be asked to reload: ${errorText(error)}`)
    }
  }
}
