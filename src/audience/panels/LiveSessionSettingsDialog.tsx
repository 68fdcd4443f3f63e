import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { Suspense, useEffect, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { AddPresentationDialog } from '../../playlists/index.ts'
import { usePcoLiveDrive } from '../../playlists/running/index.ts'
import { IconAction, oneLine } from '../../presenting/console/forAudience/index.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { optionsOf, SelectField } from '../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import { ovSetOnlyMe } from '../coOperators/control.ts'
import {
  ovMintOperatorToken,
  ovRefreshAllDevices,
  ovRefreshOperatorTokens,
  ovRevokeOperatorToken,
} from '../interaction/operatorAccess.ts'
import { isSessionLive, isViewer, getJoinUrl } from '../session/access.ts'
import { ovPickEndCardFile, ovSetChatEnabled, ovSetChatModeration, ovSetEndCard } from '../session/settings.ts'
import { CopyLine, inRow, Problem, Quiet, stacked, timeOfDay } from './parts.tsx'

const chatModes = optionsOf({ open: 'Appear at once', held: 'Wait for my approval' })
const chatFilters = optionsOf({ off: 'Let through', flag: 'Flag for me', block: 'Block' })
const endCardModes = optionsOf({ blank: 'Nothing', slide: 'A slide', loop: 'Slides in turn' })
const loopTimes = [5, 8, 15, 30].map((seconds) => [seconds * 1000, `${seconds} seconds`] as const)

function ChatSection() {
  const { enabled, mode, filter } = useEditorStore((state) => state.ovSessionSettings.chat)
  return (
    <Section title="Chat">
      <InspectorCheckbox label="People can chat" checked={enabled} onChange={(isOn) => void ovSetChatEnabled(isOn)} />
      {enabled && (
        <>
          <SelectField
            label="Messages"
            value={mode}
            options={chatModes}
            onChange={(chosen) => void ovSetChatModeration({ mode: chosen })}
          />
          <SelectField
            label="Rude words"
            value={filter}
            options={chatFilters}
            onChange={(chosen) => void ovSetChatModeration({ filter: chosen })}
          />
        </>
      )}
    </Section>
  )
}

function EndCardSection() {
  const { mode, loopMs, fileName } = useEditorStore((state) => state.ovSessionSettings.endCard)
  const [isPicking, setPicking] = useState(false)
  return (
    <Section title="End card">
      <SelectField
        label="After the end, phones show"
        value={mode}
        options={endCardModes}
        onChange={(chosen) => ovSetEndCard({ mode: chosen })}
      />
      {mode === 'loop' && (
        <SelectField
          label="Each slide stays"
          value={loopMs}
          options={loopTimes}
          onChange={(ms) => ovSetEndCard({ loopMs: ms })}
        />
      )}
      {mode !== 'blank' && (
        <Box sx={inRow}>
          <Box sx={{ ...oneLine, flex: 1, fontSize: 13, color: fileName ? undefined : 'warning.main' }}>
            {fileName ?? 'No presentation chosen yet'}
          </Box>
          <Button size="small" variant="outlined" onClick={() => setPicking(true)}>
            Choose presentation…
          </Button>
        </Box>
      )}
      <Suspense>
        {isPicking && (
          <AddPresentationDialog
            playlistType={undefined}
            title="Choose the end card"
            onCancel={() => setPicking(false)}
            onPick={(ref, name) => {
              if (ref.source === 'hesk') ovPickEndCardFile(ref, name)
              setPicking(false)
            }}
          />
        )}
      </Suspense>
    </Section>
  )
}

function PresenterAccessSection() {
  const grants = useEditorStore((state) => state.ovOperatorTokens)
  const minted = useEditorStore((state) => state.ovLastMintedOperatorToken)
  const isBusy = useEditorStore((state) => state.ovOperatorTokensStatus === 'loading')
  const error = useEditorStore((state) => state.ovOperatorTokensError)
  const shortCode = useEditorStore((state) => state.ovSession?.shortCode ?? '')
  const deck = useEditorStore((state) => state.ovcActivePresentationFile)
  useEffect(() => void ovRefreshOperatorTokens(), [])
  return (
    <Section title="Presenter access">
      <Quiet>
        With this link a speaker moves the slides from a phone{deck && `, and reads the notes of “${deck.name}”`}. It
        ends with the session.
      </Quiet>
      {minted && (
        <CopyLine
          label="Copy presenter link"
          text={`${getJoinUrl(shortCode)}#operator=${encodeURIComponent(minted.token)}`}
        />
      )}
      {grants.map(({ id, label = 'Presenter link', createdAt }) => (
        <Box key={id} sx={{ ...inRow, fontSize: 13 }}>
          <Box sx={{ ...oneLine, flex: 1 }}>{`${label} · made ${timeOfDay(createdAt)}`}</Box>
          <IconAction
            label={`Revoke ${label}`}
            Icon={Close}
            disabled={isBusy}
            onClick={() => void ovRevokeOperatorToken(id)}
          />
        </Box>
      ))}
      <Problem>{error}</Problem>
      <Box sx={inRow}>
        <Button
          size="small"
          variant="outlined"
          disabled={isBusy}
          onClick={() => void ovMintOperatorToken(deck ? { fileId: deck.id, label: deck.name } : {})}
        >
          New presenter link
        </Button>
        <Button size="small" onClick={() => void ovRefreshAllDevices()}>
          Reload all devices
        </Button>
      </Box>
    </Section>
  )
}

function ControlSection() {
  const onlyMe = useEditorStore(({ ovCoOp }) => (ovCoOp?.control.you === 'host' ? ovCoOp.control.onlyMe : null))
  const drivesPlan = usePcoLiveDrive((state) => state.isEnabled)
  const planError = useEditorStore((state) => state.ovPcoLiveDriveError)
  return (
    <Section title="Control">
      {onlyMe !== null && (
        <InspectorCheckbox
          label="Other Macs ask before they drive"
          checked={onlyMe}
          onChange={(isOn) => void ovSetOnlyMe(isOn)}
        />
      )}
      <InspectorCheckbox
        label="Move Planning Center Live along"
        checked={drivesPlan}
        onChange={(isEnabled) => usePcoLiveDrive.setState({ isEnabled })}
      />
      <Problem>{planError}</Problem>
    </Section>
  )
}

export function LiveSessionSettingsDialog({ onClose }: { onClose: () => void }) {
  const isHost = useEditorStore((state) => isSessionLive(state) && !isViewer(state))
  return (
    <DialogFrame title="Live session settings" onClose={onClose} contentSx={{ ...stacked, gap: 2.5 }}>
      <ChatSection />
      <EndCardSection />
      <ControlSection />
      {isHost && <PresenterAccessSection />}
    </DialogFrame>
  )
}
