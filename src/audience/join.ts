import { readPageSettings } from '../../bridge/pageSettings.ts'
import { getCollabSession } from '../hooks/collabSession/currentSession.ts'
import { runningPlaylist } from '../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import {
  addConsoleTabs,
  addLocalActions,
  consoleParts,
  consolePorts,
  dropdown,
  outputKindSettings,
} from '../presenting/console/index.ts'
import { getSignedInUser, onAccountSessionChange } from '../services/account/index.ts'
import { controlCollab } from '../services/collab/controlCollab.ts'
import { onCoOperatorRefusal, SHOW_AT_LEAD_MS } from '../services/orvane/client/index.ts'
import {
  ensureReceiverVideoDelivery,
  runtimeVideoUploadState,
  settleRuntimeVideoUploads,
} from '../services/orvane/delivery/clips.ts'
import type { DeliveryContext } from '../services/orvane/delivery/context.ts'
import { ensurePhoneRendition } from '../services/orvane/delivery/phoneRendition.ts'
import { DEFAULT_PHONE_FORMAT_ID } from '../services/orvane/snapshot/records.ts'
import { deliveryPorts } from '../services/transcode/deliveryPorts.ts'
import { onProjectSlidesChanged } from '../services/projectFolder/project/folderReaders.ts'
import { onScreenRenditionReady } from '../services/transcode/screenRendition.ts'
import { framePorts } from '../ui/requests/framePorts.ts'
import { takeControlRefusal } from './coOperators/messages.ts'
import { startRemoteCommandProcessor, submitToHost } from './coOperators/peerCommands.ts'
import { SessionDriver } from './coOperators/CoOpBar.tsx'
import { ovCoOpIntercept } from './coOperators/relay.ts'
import { dressGameState, followGames } from './games/followGames.ts'
import { followGuests } from './guests/followGuests.ts'
import { listGuestOverlays } from './guests/onScreen.ts'
import { ovCloseForm, ovOpenForm } from './interaction/forms.ts'
import { listSessionOverlays, ovcResolveThemeOverlaySlides, ovSetShowQrOnPopout } from './interaction/overlaySlides.ts'
import { startOrvaneProvider, useJoinCode } from './interaction/provider.ts'
import { dressTriviaState, ovAdvanceTriviaPhase, ovTriggerTriviaPoll, triviaRunner } from './interaction/trivia.ts'
import { openAudienceDialog } from './panels/dialogRequests.ts'
import { LiveSessionHeader, SessionNotices } from './panels/LiveSessionHeader.tsx'
import { JoinCodeCover } from './panels/SessionPopover.tsx'
import { audienceTabs } from './panels/tabs.ts'
import { AudienceOutputSettings } from './screens/AudienceOutputSettings.tsx'
import { armAudienceDestination, disarmAudienceDestination, ovRefreshDevices } from './screens/pairedScreens.ts'
import { deviceIdOf, pushCurrentScreenSets } from './screens/screenSet.ts'
import { isSessionLive, isViewer, logFailure, syncActiveOrgIdentity } from './session/access.ts'
import { ovReportBackgroundPlayback } from './session/backgroundPlayback.ts'
import {
  advanceSessionToSlide,
  clearSessionContent,
  ovRepublishIfContentChanged,
  ovRoomReadyFor,
  ovSetOverlay,
} from './session/broadcast.ts'
import { ovSignOut, rememberSession } from './session/lifecycle.ts'
import { ovRetryMediaUpload, redeliverLiveMedia } from './session/liveMedia.ts'
import { onClipArrival } from './session/media.ts'
import { runPlaylistPrewarm } from './session/preload.ts'
import { restoreSessionSettings } from './session/settings.ts'
import { ovReconcileLaunchSession, ovStartSession } from './session/start.ts'

const { getState, setState, subscribe } = useEditorStore

const audience: Partial<typeof consolePorts.audience> = {
  isLive: isSessionLive,
  isViewer,
  goLive: ovStartSession,
  listOverlays: () => [...listSessionOverlays(), ...listGuestOverlays()],
  refreshScreens: ovRefreshDevices,
  sendContent: (screen) => openAudienceDialog({ name: 'send', deviceId: deviceIdOf(screen) }),
  joinCode: () => (getState().ovShowQrOnPopout ? useJoinCode.getState().code : null),
  hideJoinCode: () => ovSetShowQrOnPopout(false),
  sessionLabel: () => (isSessionLive() ? getState().ovSession!.name || getState().ovSession!.shortCode : null),
  showAtLeadMs: () => (isSessionLive() && getState().ovBroadcasting && !isViewer() ? SHOW_AT_LEAD_MS : null),
  isRoomReadyFor: ovRoomReadyFor,
  receivers: () => ({ phone: 0, tv: 0, ...getState().ovReceivers?.counts, themeId: getState().activeThemeId }),
  arm: armAudienceDestination,
  disarm: disarmAudienceDestination,
  dressState: (state, of) => dressGameState(dressTriviaState(state, of), of.slide),
  stepQuestion: ovAdvanceTriviaPhase,
  advance(live, how) {
    ovTriggerTriviaPoll(live)
    return advanceSessionToSlide(live, how)
  },
  clear(kind) {
    if (kind !== 'background') ovTriggerTriviaPoll(null)
    // Also one that still counts down: its first question would come on seconds later.
    if (kind === 'all') triviaRunner.reset()
    return clearSessionContent(kind)
  },
  overlay: ovSetOverlay,
  pictureChanged: pushCurrentScreenSets,
  backgroundPlayback: ovReportBackgroundPlayback,
  contentChanged: ovRepublishIfContentChanged,
}

/** A window that joined another one plays nothing itself: with control, its presses go there. */
function joinRemoteControl(): void {
  const isGuest = () => getCollabSession()?.mode === 'join'
  const submit = (id: string, args: unknown) => {
    submitToHost(id, args)
    return true
  }
  consolePorts.showControl.submitToHost = (id, args) => isGuest() && submit(id, args)
  consolePorts.relay = (command) =>
    isGuest() && controlCollab.getControlGrantSnapshot().myStatus === 'granted'
      ? submit(command.id, command.args)
      : ovCoOpIntercept(command)
  startRemoteCommandProcessor(() => getCollabSession()?.mode === 'host')
}

function joinClips(): void {
  Object.assign(deliveryPorts, {
    // Only for those who use the service: it takes a while for every clip.
    ensurePhoneRendition: (assets, hash, priority) =>
      getState().ovToken ? ensurePhoneRendition(assets, hash, priority) : undefined,
    ensureRuntimeVideoUpload: (clip, context) => void ensureReceiverVideoDelivery(clip, context as DeliveryContext),
    runtimeVideoUploadState: (clip, receiver, context) =>
      runtimeVideoUploadState(clip, receiver, context as DeliveryContext),
    settleRuntimeVideoUploads,
  } satisfies typeof deliveryPorts)
  onClipArrival(() => {
    void redeliverLiveMedia()
    pushCurrentScreenSets()
  })
  // Until it was converted, a clip could not be sent.
  onScreenRenditionReady(() => {
    void ovRetryMediaUpload()
    pushCurrentScreenSets()
  })
}

const offerForms = () =>
  framePorts.join({ phoneForms: { openIds: Object.keys(getState().ovFormDefinitions), ovOpenForm, ovCloseForm } })

const readOverlayDesigns = (): void =>
  void ovcResolveThemeOverlaySlides().catch(logFailure('[ov] theme overlays were not read:'))

function followStore(): void {
  subscribe((state, before) => {
    const hasChanged = (...fields: (keyof typeof state)[]) => fields.some((field) => state[field] !== before[field])
    if (hasChanged('ovFormDefinitions')) offerForms()
    if (state.ovToken && hasChanged('brandSnapshots', 'activeBrandId')) void syncActiveOrgIdentity()
    // The service did not confirm the end: until it does, phones wait for the next slide.
    if (before.ovStatus === 'ending' && state.ovStatus === 'error') void ovReconcileLaunchSession()
    if (!isSessionLive(state)) return
    if (isSessionLive(before) && hasChanged('ovFormDefinitions')) void rememberSession()
    const [live, was] = [state.ovcLiveSlide, before.ovcLiveSlide]
    // The same slide in a new form: edited, in another key, or in another theme.
    const isRedressed =
      live && live.pressedAt === was?.pressedAt && (live.file !== was.file || live.themes !== was.themes)
    const themeEdited = hasChanged('themes', 'themeSwatchTables', 'activeThemeId')
    if (isRedressed || themeEdited || hasChanged('ovPhoneFormatId')) void ovRepublishIfContentChanged()
    if (hasChanged('ovStatus', 'ovcActivePresentationFileId', 'themes', 'activeThemeId')) readOverlayDesigns()
    if (hasChanged('ovcHeldDestinationIds', 'ovBroadcasting')) pushCurrentScreenSets()
    if (runningPlaylist(state) !== runningPlaylist(before) && state.ovBroadcasting && !isViewer(state))
      void runPlaylistPrewarm(state.ovSession!.id)
  })
  onProjectSlidesChanged((folder) => {
    if (isSessionLive() && getState().themes.some(({ projectPath }) => projectPath === folder)) readOverlayDesigns()
  })
  let account = getSignedInUser()?.email
  onAccountSessionChange(() => {
    const [before, now] = [account, getSignedInUser()?.email]
    account = now
    // A running session keeps its token: an account that ran out must not cut the phones off. Whoever signs in after it
    // gets their own.
    if (before !== now && (before || getState().ovToken) && !isSessionLive()) ovSignOut()
    if (before !== now && now) void ovReconcileLaunchSession()
  })
}

const phoneViews = [
  { id: DEFAULT_PHONE_FORMAT_ID, label: 'Slides' },
  { id: 'stage', label: 'Stage view' },
]

/** Once in a window: gives the console, the forms and the clips their side of the audience service. */
export function joinAudience(): void {
  restoreSessionSettings()
  Object.assign(consolePorts.audience, audience)
  consolePorts.outputs.kinds.push('broadcast', 'ov-device')
  Object.assign(outputKindSettings, { broadcast: AudienceOutputSettings, 'ov-device': AudienceOutputSettings })
  addConsoleTabs(audienceTabs)
  consoleParts.join({ SessionNotices, SessionDriver, ProgramCover: JoinCodeCover })
  joinRemoteControl()
  joinClips()
  offerForms()
  startOrvaneProvider()
  if (readPageSettings(location.search).isSecondEditor) return
  consoleParts.join({ SessionHeader: LiveSessionHeader })
  addLocalActions([
    {
      id: 'set_phone_view',
      name: 'Set what phones show',
      fields: () => [dropdown('view', 'View', phoneViews)],
      run: ({ view }) => setState({ ovPhoneFormatId: view === 'stage' ? view : DEFAULT_PHONE_FORMAT_ID }),
    },
  ])
  onCoOperatorRefusal(takeControlRefusal)
  followStore()
  followGuests()
  followGames()
  void ovReconcileLaunchSession()
}
