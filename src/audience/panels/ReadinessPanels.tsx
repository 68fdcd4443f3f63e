import Check from '@mui/icons-material/Check'
import HourglassEmpty from '@mui/icons-material/HourglassEmpty'
import WarningAmber from '@mui/icons-material/WarningAmber'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import { useState, type ReactNode } from 'react'
import type { PreloadState, Preparation, PreparedDeck } from '../../hooks/editorStore/audienceRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { caption, focusRing, oneLine } from '../../presenting/console/forAudience/index.ts'
import { counted, formatSize } from '../../services/app/amountTexts.ts'
import type { ScreenReport } from '../../services/orvane/client/index.ts'
import { ovRetryMediaUpload } from '../session/liveMedia.ts'
import { bareList, inRow, Quiet } from './parts.tsx'
import {
  assetStateLabels,
  isPreparationComplete,
  isScreenReady,
  preparationLine,
  reportsOnCurrent,
  screenAssetRows,
  summariseScreenAssets,
} from './readiness.ts'

const marks = {
  done: <Check color="success" sx={{ fontSize: 16 }} />,
  busy: <CircularProgress size={14} sx={{ mx: '1px', flex: 'none' }} />,
  waiting: <HourglassEmpty color="disabled" sx={{ fontSize: 16 }} />,
  warning: <WarningAmber color="warning" sx={{ fontSize: 16 }} />,
}
const Line = ({
  mark,
  title,
  after,
  children,
}: {
  mark: ReactNode
  title?: string
  after?: ReactNode
  children: ReactNode
}) => (
  <Box title={title} sx={{ ...inRow, fontSize: 13, width: '100%', textAlign: 'left' }}>
    {mark}
    <Box sx={{ flex: 1, minWidth: 0, overflowWrap: 'anywhere' }}>{children}</Box>
    {after && <Box sx={{ ...caption, flex: 'none' }}>{after}</Box>}
  </Box>
)

export function MediaUploadStatus() {
  const { state, done, total, failed, failedAssets, prewarm } = useEditorStore((store) => store.ovMediaUpload)
  const video = useEditorStore((store) => store.ovRuntimeVideo)
  const retry = (
    <Button size="small" onClick={() => void ovRetryMediaUpload()}>
      Retry
    </Button>
  )
  const unsent = [...(video?.tooLarge ?? []), ...(video?.notSent ?? [])]
  return (
    <>
      {state === 'uploading' && (
        <Line mark={marks.busy}>{`Uploading media… ${done}/${total}${failed ? ` · ${failed} failed` : ''}`}</Line>
      )}
      {state === 'ready' && total > 0 && <Line mark={marks.done}>Media ready</Line>}
      {state === 'error' && (
        <Line
          mark={marks.warning}
          title={failedAssets.join(', ')}
          after={retry}
        >{`${failed} of ${total} failed to upload`}</Line>
      )}
      {Boolean(video?.preparing) && <Line mark={marks.busy}>{`Preparing ${counted(video!.preparing, 'clip')}…`}</Line>}
      {Boolean(video?.uploading) && (
        <Line mark={marks.busy}>{`Uploading ${counted(video!.uploading, 'clip')}… ${video!.percent}%`}</Line>
      )}
      {unsent.length > 0 && (
        <Line mark={marks.warning} after={retry}>{`Shown as a still picture: ${unsent.join(', ')}`}</Line>
      )}
      {prewarm?.state === 'running' && (
        <Line mark={marks.busy}>{`Preparing playlist media… ${prewarm.done}/${prewarm.total}`}</Line>
      )}
    </>
  )
}

const deckLooks = {
  waiting: [marks.waiting, 'Waiting'],
  preparing: [marks.busy, 'Preparing'],
  ready: [marks.done, 'Ready'],
  failed: [marks.warning, 'Not prepared'],
} as const
function DeckLine({ name, state, detail, filesDone = 0, filesTotal, bytesDone = 0 }: PreparedDeck) {
  const [mark, label] = deckLooks[state]
  const progress = state === 'preparing' && filesTotal ? `${filesDone}/${filesTotal} · ${formatSize(bytesDone)}` : label
  return (
    <Line mark={detail ? marks.warning : mark} title={detail} after={progress}>
      {name}
    </Line>
  )
}
function DeckPrepareSummary({ prepare, preload }: { prepare: Preparation; preload: PreloadState }) {
  const isComplete = isPreparationComplete(prepare, preload)
  return (
    <>
      <Line mark={isComplete ? marks.done : marks.busy}>
        <Box sx={{ fontWeight: 600, color: isComplete ? 'success.main' : undefined }}>
          {preparationLine(prepare, preload)}
        </Box>
      </Line>
      {prepare.decks.map((deck) => (
        <DeckLine key={deck.itemId} {...deck} />
      ))}
    </>
  )
}

const assetMarks = {
  staged: marks.done,
  downloading: marks.busy,
  missing: marks.warning,
  failed: marks.warning,
  unreported: marks.waiting,
  'other-format': marks.waiting,
}
function ScreenAssetList({
  preload: { manifest, manifestVersion },
  screen,
}: {
  preload: PreloadState
  screen: ScreenReport
}) {
  if (!manifest) return <Quiet>No service list published yet.</Quiet>
  const rows = screenAssetRows(manifest, screen, manifestVersion)
  return (
    <Box sx={{ pl: 2.75 }}>
      <Box sx={{ fontSize: 12, fontWeight: 600 }}>On this screen</Box>
      <Quiet>{summariseScreenAssets(rows)}</Quiet>
      {!screen.assets && <Quiet>This screen reports totals only, not which files it holds.</Quiet>}
      <Box sx={{ ...bareList, gap: 0.25, mt: 0.5, maxHeight: 160, overflowY: 'auto' }}>
        {rows.map(({ url, label, decks, state, reused, bytes }) => (
          <Line
            key={url}
            mark={assetMarks[state]}
            title={`${decks.join(', ')} · ${url}`}
            after={[reused ? 'Already on this TV' : assetStateLabels[state], bytes && formatSize(bytes)]
              .filter(Boolean)
              .join(' · ')}
          >
            <Box data-testid="screen-asset" sx={{ ...oneLine, fontSize: 12 }}>
              {label.slice(0, 22)}
            </Box>
          </Line>
        ))}
      </Box>
    </Box>
  )
}

function ScreenLine({
  screen,
  version,
  onClick,
}: {
  screen: ScreenReport
  version: number | null
  onClick: () => void
}) {
  const { name, ready, total, currentDeckReady } = screen
  const ofDeck = currentDeckReady ? 'Has everything for the deck on screen now' : 'Still loading the deck on screen now'
  const ring = <CircularProgress size={16} variant="determinate" value={total && (100 * ready) / total} />
  return (
    <ButtonBase aria-label={`On this screen: ${name}`} onClick={onClick} sx={focusRing}>
      <Line
        mark={isScreenReady(screen, version) ? marks.done : ring}
        title={reportsOnCurrent(screen, version) ? ofDeck : 'Still reporting on the previous playlist'}
        after={`${ready} of ${counted(total, 'file')} ›`}
      >
        {name}
      </Line>
    </ButtonBase>
  )
}

/** How far the service's media have come, deck by deck and screen by screen. */
export function PreloadReadinessPanel() {
  const preload = useEditorStore((state) => state.ovPreload)
  const prepare = useEditorStore((state) => state.ovPrepare)
  const [openName, setOpenName] = useState<string | null>(null)
  const { screens = [], attendees = {} } = preload.readiness ?? {}
  return (
    <>
      {prepare && prepare.phase !== 'live' && <DeckPrepareSummary prepare={prepare} preload={preload} />}
      {preload.rejection && <Line mark={marks.warning}>{preload.rejection}</Line>}
      {screens.map((screen) => (
        <Box key={screen.name} sx={bareList}>
          <ScreenLine
            screen={screen}
            version={preload.manifestVersion}
            onClick={() => setOpenName(openName === screen.name ? null : screen.name)}
          />
          {openName === screen.name && <ScreenAssetList preload={preload} screen={screen} />}
        </Box>
      ))}
      {Object.entries(attendees).map(
        ([kind, { count }]) => count > 0 && <Quiet key={kind}>{counted(count, kind)} connected</Quiet>,
      )}
    </>
  )
}
