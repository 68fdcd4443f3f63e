import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useShallow } from 'zustand/react/shallow'
import type { ContentPick } from '../../hooks/editorStore/audienceRecords.ts'
import type { OutputDestination } from '../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import {
  ContentSwitches,
  ovcSetBackgroundMotion,
  ovcSetLayerVisibility,
} from '../../presenting/console/forAudience/index.ts'
import { Pair } from '../../ui/fields/fieldLayout.tsx'
import { optionsOf, SelectField } from '../../ui/fields/SelectField.tsx'
import { openAudienceDialog } from '../panels/dialogRequests.ts'
import { inRow, Problem, Quiet, stacked, useCall } from '../panels/parts.tsx'
import { isSessionLive } from '../session/access.ts'
import { renderTargetOf } from '../session/decks.ts'
import { describeAudienceDestination } from './describe.ts'
import { OrvaneSessionStatus } from './OrvaneSessionStatus.tsx'
import { ovcClearScreenContent, ovcSetDeviceIdleContent } from './pairedScreens.ts'
import { deviceIdOf } from './screenSet.ts'
import { keyOfPick, sendLabel, useContentChoices } from './SendToScreenDialog.tsx'

type Props = { destination: OutputDestination }
const motionModes = optionsOf<string>({ 'as-designed': 'As designed', still: 'Still', off: 'Off' })

/** Both hold for every receiver of the format. */
function FormatShowsSettings({ formatId }: { formatId: string }) {
  const flags = useEditorStore((state) => state.ovcWorkspace?.layerVisibilityByFormat[formatId])
  const { showOverlays = true, showBackgrounds = true, showAnimations = true } = flags ?? {}
  return (
    <ContentSwitches
      place="format"
      content={{ showOverlays, showBackgrounds, showAnimations }}
      onChange={(flag, isOn) => ovcSetLayerVisibility(formatId, { [flag]: isOn })}
    />
  )
}
function BackgroundMotionSelect({ formatId }: { formatId: string }) {
  const motion = useEditorStore((state) => state.ovcWorkspace?.backgroundMotionByFormat[formatId] ?? 'as-designed')
  return (
    <>
      <Pair>
        <SelectField
          label="Background motion"
          value={motion}
          options={motionModes}
          onChange={(mode) => ovcSetBackgroundMotion(formatId, mode)}
        />
      </Pair>
      {motion === 'off' && <Quiet>Background motion: Off — no motion background is sent here.</Quiet>}
    </>
  )
}

function OwnContent({ destination }: Props) {
  const { options, pickOf } = useContentChoices()
  const { isBusy, error, run } = useCall()
  const { assignedContent, idleContent } = destination.opts as {
    assignedContent?: { presentationIds: string[] }
    idleContent?: ContentPick
  }
  const [deviceId, hasContent] = [deviceIdOf(destination), Boolean(assignedContent?.presentationIds.length)]
  return (
    <>
      <SelectField
        label="Between sessions it plays"
        value={keyOfPick(idleContent)}
        options={[['', 'The end card'], ...options]}
        onChange={(key) => ovcSetDeviceIdleContent(destination, pickOf(key) ?? null)}
      />
      <Box sx={inRow}>
        <Button size="small" variant="outlined" onClick={() => openAudienceDialog({ name: 'send', deviceId })}>
          {sendLabel(hasContent)}…
        </Button>
        <Button
          size="small"
          disabled={!hasContent || isBusy}
          onClick={() => void run(() => ovcClearScreenContent(deviceId))}
        >
          Clear screen
        </Button>
      </Box>
      <Problem>{error}</Problem>
    </>
  )
}

/** Of the phones' broadcast, and of a paired screen. */
export function AudienceOutputSettings({ destination }: Props) {
  const { line, explanation } = useEditorStore(useShallow((state) => describeAudienceDestination(destination, state)))
  const phoneFormatId = useEditorStore((state) => state.ovPhoneFormatId)
  const isLive = useEditorStore(isSessionLive)
  const isScreen = destination.kind === 'ov-device'
  const formatId = isScreen ? renderTargetOf(destination).formatId : phoneFormatId
  return (
    <Box sx={stacked}>
      {!isScreen && <OrvaneSessionStatus />}
      {(isScreen || isLive) && <Box sx={{ fontSize: 13 }}>{line}</Box>}
      {explanation && <Quiet>{explanation}</Quiet>}
      <FormatShowsSettings formatId={formatId} />
      <BackgroundMotionSelect formatId={formatId} />
      {isScreen && <OwnContent destination={destination} />}
    </Box>
  )
}
