import ArrowBack from '@mui/icons-material/ArrowBack'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { VideoInputConfig } from '../../fills/liveInput.ts'
import { ChromaKeyPanel } from '../../ui/colors/ChromaKeyPanel.tsx'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { Caption, Hint, stackLook } from '../../ui/fields/fieldLayout.tsx'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import { useFillRows } from '../inspector/fills/FillStackPanel.tsx'
import { LiveInputPreviewTile } from './LiveInputPreviewTile.tsx'

const { getState } = useEditorStore
const commit = () => getState().persistVideoInputsNow()

function LiveInputEffectsList({ input: { id, effects = [] } }: { input: VideoInputConfig }) {
  const { rows, addButtons } = useFillRows({
    fills: effects,
    // It would need a box to repeat in.
    isEffectOffered: ({ type }) => type !== 'repeater',
    stack: {
      read: () => [...(getState().videoInputs.find((input) => input.id === id)?.effects ?? [])],
      write: (next) => getState().updateVideoInput(id, { effects: next }),
      commit,
    },
  })
  return (
    <>
      <Caption>Effects</Caption>
      {!rows.length && <Hint>{"Applied to every fill that uses this input, before the fill's own effects."}</Hint>}
      {rows}
      {addButtons}
    </>
  )
}

/** The picture of one input, and what is done to it wherever it is shown. */
export function VideoInputDetail({ input, onBack }: { input: VideoInputConfig; onBack: () => void }) {
  const { id, name, transform, chromaKey } = input
  const write = (patch: Parameters<EditorState['updateVideoInput']>[1]) => getState().updateVideoInput(id, patch)
  const mirrorSwitch = (key: 'mirrorH' | 'mirrorV', label: string) => {
    const flip = (isOn: boolean) => {
      write({ transform: { ...transform, [key]: isOn } })
      commit()
    }
    return <InspectorCheckbox label={label} checked={!!transform?.[key]} onChange={flip} />
  }
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) 270px', gap: 2, alignItems: 'start' }}>
      <Box sx={{ ...stackLook, position: 'sticky', top: 0 }}>
        <LiveInputPreviewTile input={input} owner={`settings-preview-detail-${id}`} size="large" />
        <Box sx={{ display: 'flex', justifyContent: 'space-between' }}>
          <Button size="small" color="inherit" startIcon={<ArrowBack />} onClick={onBack}>
            All inputs
          </Button>
          <Button size="small" color="error" onClick={() => getState().removeVideoInput(id)}>
            Delete input
          </Button>
        </Box>
      </Box>
      <Box sx={stackLook}>
        <CommitTextField
          label="Name"
          value={name}
          onChange={(typed) => write({ name: typed.trim() || name })}
          onCommit={commit}
        />
        {mirrorSwitch('mirrorH', 'Mirror horizontally')}
        {mirrorSwitch('mirrorV', 'Mirror vertically')}
        <Caption>Chroma key</Caption>
        <ChromaKeyPanel value={chromaKey} onChange={(key) => write({ chromaKey: key })} onCommit={commit} />
        <LiveInputEffectsList input={input} />
      </Box>
    </Box>
  )
}
