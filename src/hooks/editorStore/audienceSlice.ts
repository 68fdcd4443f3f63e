import type * as Service from '../../services/orvane/client/records.ts'
import type { RuntimeVideoStatus } from '../../services/orvane/delivery/clips.ts'
import type { LiveSessionPointer } from '../../services/orvane/livePointer.ts'
import type * as Records from './audienceRecords.ts'
import type { SliceCreator } from './state.ts'

/** What belongs to one session, and is empty without one. */
export interface AudienceSessionFields {
  /** False while the session is held or paused. */
  ovBroadcasting: boolean
  ovConnectedCount: number
  ovReceivers: { counts: Record<string, number> } | null
  ovCurrentByFormat: Service.Pointers
  ovLivePresentationFileId: string | null
  ovFulfilledLanguageRequests: readonly string[]
  ovShowQrOnPopout: boolean
  ovMediaUpload: Records.MediaUpload
  ovRuntimeVideo: RuntimeVideoStatus | null
  /** Families for which receivers get another's letters. */
  ovRuntimeFonts: { substituted: string[] }
  ovPreload: Records.PreloadState
  ovPrepare: Records.Preparation | null
  /** By destination; none for a paired screen that plays the session's own content. */
  ovScreenSets: Record<string, Records.ScreenSetStatus>
  ovPcoLiveDriveStatus: 'off' | 'active' | 'error'
  ovPcoLiveDriveError: string | null
  ovChatMessages: Service.ChatMessage[]
  ovChatQueue: Service.HeldChatMessage[]
  ovModeratedPlayers: Record<string, { status: 'muted' | 'banned'; until?: number }>
  ovReactionEvents: Service.ReactionEvent[]
  ovQuestionQueue: Service.QuestionItem[]
  ovCurrentQuestion: Service.CurrentQuestion | null
  /** The forms that are open on the phones. */
  ovFormDefinitions: Record<string, Service.OpenForm>
  ovTriviaState: Records.TriviaState | null
  ovPollResults: { pollId: string; tallies: Record<string, number>; totalVotes: number; winningChoice: string } | null
  ovActivePollId: string | null
  ovLastRoundStandings: { pollId: string; entries: Records.StandingsEntry[] } | null
  ovTriviaPhase: 'question' | 'reveal' | 'standings' | null
  ovTriviaPhaseSlideId: string | null
  ovTriviaPhaseFinal: boolean
  ovRandomizer: { phase: 'spinning' } | { phase: 'picked'; winnerDeviceId: string; winnerLabel: string } | null
  ovOperatorTokens: Service.OperatorGrant[]
  ovOperatorScopes: string[]
  ovOperatorTokensStatus: Records.LoadStatus
  ovOperatorTokensError: string | null
  ovLastMintedOperatorToken: { token: string; grant: Service.OperatorGrant } | null
  ovCoOp: Records.CoOpState | null
}

/** The audience service's side of a show. The actions that change it are functions of `src/audience`. */
export interface AudienceSlice extends AudienceSessionFields {
  ovToken: string | null
  ovTokenUser: { id: string; name?: string } | null
  /** Null: the one that this installation names. */
  ovBaseUrl: string | null
  ovSession: Service.AudienceSession | null
  ovStatus: 'idle' | 'authing' | 'starting' | 'live' | 'ending' | 'error'
  ovError: string | null
  ovPhoneFormatId: string
  ovSessionSettings: Records.SessionSettings
  /** Still live, and started from another workspace. */
  ovOrphanSession: LiveSessionPointer | null
  ovOrphanEndedNotice: string | null
  /** Scores and answers outlast their session, until the next begins. */
  ovLiveScores: Record<string, number>
  ovScoreNames: Record<string, string>
  ovFormSubmissions: Service.FormSubmission[]
  ovTriviaGamePhase: Records.TriviaGamePhase
  ovTriviaGameCountdownSecondsLeft: number
  ovTriviaGamePaused: boolean
  ovDevices: Service.PairedScreen[]
  ovDevicesStatus: Records.LoadStatus
  ovDevicesError: string | null
  ovLiveElsewhere: Service.LiveElsewhere[]
  ovcContentSend: Records.ContentSend
}

export const initialAudienceSession = (): AudienceSessionFields => ({
  ovBroadcasting: false,
  ovConnectedCount: 0,
  ovReceivers: null,
  ovCurrentByFormat: {},
  ovLivePresentationFileId: null,
  ovFulfilledLanguageRequests: [],
  ovShowQrOnPopout: false,
  ovMediaUpload: { state: 'idle', done: 0, total: 0, failed: 0, failedAssets: [] },
  ovRuntimeVideo: null,
  ovRuntimeFonts: { substituted: [] },
  ovPreload: { manifest: null, manifestVersion: null, rejection: null, readiness: null },
  ovPrepare: null,
  ovScreenSets: {},
  ovPcoLiveDriveStatus: 'off',
  ovPcoLiveDriveError: null,
  ovChatMessages: [],
  ovChatQueue: [],
  ovModeratedPlayers: {},
  ovReactionEvents: [],
  ovQuestionQueue: [],
  ovCurrentQuestion: null,
  ovFormDefinitions: {},
  ovTriviaState: null,
  ovPollResults: null,
  ovActivePollId: null,
  ovLastRoundStandings: null,
  ovTriviaPhase: null,
  ovTriviaPhaseSlideId: null,
  ovTriviaPhaseFinal: false,
  ovRandomizer: null,
  ovOperatorTokens: [],
  ovOperatorScopes: [],
  ovOperatorTokensStatus: 'idle',
  ovOperatorTokensError: null,
  ovLastMintedOperatorToken: null,
  ovCoOp: null,
})

export const createAudienceSlice: SliceCreator<AudienceSlice> = () => ({
  ...initialAudienceSession(),
  ovToken: null,
  ovTokenUser: null,
  ovBaseUrl: null,
  ovSession: null,
  ovStatus: 'idle',
  ovError: null,
  ovPhoneFormatId: 'orvane-fluid',
  ovSessionSettings: {
    chat: { enabled: true, mode: 'open', filter: 'flag' },
    endCard: { mode: 'blank', loopMs: 8000 },
  },
  ovOrphanSession: null,
  ovOrphanEndedNotice: null,
  ovLiveScores: {},
  ovScoreNames: {},
  ovFormSubmissions: [],
  ovTriviaGamePhase: 'idle',
  ovTriviaGameCountdownSecondsLeft: 0,
  ovTriviaGamePaused: false,
  ovDevices: [],
  ovDevicesStatus: 'idle',
  ovDevicesError: null,
  ovLiveElsewhere: [],
  ovcContentSend: { state: 'idle', mediaFailures: [], skipped: [] },
})
