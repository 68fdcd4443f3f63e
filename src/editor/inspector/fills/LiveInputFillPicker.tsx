import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect } from 'react'
import { findCrowdGame } from '../../../content/games/catalogue.ts'
import {
  keyOfDescriptor,
  liveInputDescriptor,
  liveInputKeyOf,
  type VideoInputConfig,
} from '../../../fills/liveInput.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { listLiveInputs, startVideoInputWatcher } from '../../../hooks/liveInputs/videoInputWatcher.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { guestConnectionLabel, guestInputStatus } from '../../../services/liveInputs/guestTexts.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { MenuField } from '../../../ui/fields/SearchableSelect.tsx'
import { SearchMenu, type MenuRow } from '../../../ui/fields/SearchMenu.tsx'
import { openSettingsSection } from '../../../ui/requests/panelRequests.ts'
import { iconOfInput, StatusDot } from '../../inputs/inputKinds.tsx'
import type { FillEditorProps } from './fillStack.ts'
import { FitFields } from './ImageFillControl.tsx'
import { without } from './mediaEdits.ts'

const manage: MenuRow = {
  key: 'manage',
  label: 'Manage inputs…',
  choose: () => openSettingsSection({ section: 'videoInputs' }),
}
/** The still of one input must not stand in for another, or be taken for a clip. */
const ofTheInput = ['source', 'liveInput', 'assetHash', 'assetRef']

const guestOf = ({ liveGuests }: EditorState, id: string | undefined) =>
  liveGuests.find(({ inputKey }) => inputKey === id)
function guestStateOf(id: string): string | undefined {
  const guest = guestOf(useEditorStore.getState(), id)
  return guest && guestConnectionLabel(guest.state, null, guest.admittedAt)
}

function InputStatus({ id }: { id: string }) {
  const status = useEditorStore((state) => {
    const guest = guestOf(state, id)
    return (guest ? guestInputStatus(guest.state) : state.videoInputStatus[id])?.status
  })
  return <StatusDot status={status} />
}

/** Which camera, screen or feed a video fill shows. */
export function LiveInputFillPicker(props: FillEditorProps) {
  const { fill, onUpdate } = props
  const video = fill.video!
  useEffect(() => startVideoInputWatcher(), [])
  const reference = video.source?.kind === 'live-input' ? (video.source.ref as { swatchId?: string } | null) : null
  const isChosen = (input: VideoInputConfig) => input.id === reference?.swatchId
  const key = keyOfDescriptor(video.liveInput)
  const chosen = useEditorStore((state) => {
    const { protocol, source = '' } = video.liveInput ?? {}
    if (protocol === 'game') return `Game: ${findCrowdGame(source.split('@')[0])?.name ?? source}`
    const inputs = listLiveInputs(state)
    // On another computer the same source has another id.
    return (inputs.find(isChosen) ?? inputs.find((input) => liveInputKeyOf(input) === key))?.name
  })
  const isHeld = useEditorStore((state) => guestOf(state, reference?.swatchId)?.state === 'hidden-for-recording')
  const emptied = { ...without(video, ofTheInput), src: '' }
  const rowOf = (input: VideoInputConfig): MenuRow => ({
    key: input.id,
    label: input.name,
    hint: guestStateOf(input.id),
    icon: iconOfInput(input.kind),
    isChosen: isChosen(input),
    trailing: <InputStatus id={input.id} />,
    choose: () => {
      const source = { kind: 'live-input', ref: { swatchId: input.id, source: 'project' } } as const
      onUpdate({ video: { ...emptied, source, liveInput: liveInputDescriptor(input) } }, true)
    },
  })
  const search = (query: string) => {
    const found = listLiveInputs(useEditorStore.getState()).filter(({ name }) =>
      name.toLowerCase().includes(query.trim().toLowerCase()),
    )
    const rowsOf = (areScreens: boolean) => found.filter(({ kind }) => (kind === 'renderer') === areScreens).map(rowOf)
    return { groups: [{ rows: rowsOf(false) }, { header: 'Screens', rows: rowsOf(true) }, { rows: [manage] }] }
  }
  const menu = (anchor: HTMLElement, onClose: () => void) => (
    <SearchMenu {...{ anchor, onClose, search }} name="Inputs" placeholder="Search inputs…" nothingFound={() => ''} />
  )
  return (
    <>
      <MenuField label="Input" name="Input" menu={menu}>
        {chosen ?? (
          <Box component="span" sx={{ color: 'text.secondary' }}>
            {key ? 'Not set up here' : 'Choose an input…'}
          </Box>
        )}
      </MenuField>
      {isHeld && <Hint isWarning>{guestStateOf(reference!.swatchId!)}</Hint>}
      <FitFields {...props} />
      <Button size="small" color="inherit" onClick={() => onUpdate({ video: emptied }, true)}>
        Use a media file instead
      </Button>
    </>
  )
}
