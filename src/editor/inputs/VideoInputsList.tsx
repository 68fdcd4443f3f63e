import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import { useEffect, useState } from 'react'
import { startVideoInputWatcher } from '../../hooks/liveInputs/videoInputWatcher.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { VideoInputConfig } from '../../fills/liveInput.ts'
import { Hint, stackLook } from '../../ui/fields/fieldLayout.tsx'
import { AddVideoInputDialog } from './AddVideoInputDialog.tsx'
import { iconOfInput, inputStatusText, StatusDot } from './inputKinds.tsx'
import { LiveInputPreviewTile } from './LiveInputPreviewTile.tsx'
import { VideoInputDetail } from './VideoInputDetail.tsx'

const tileLook = {
  ...stackLook,
  p: 0.75,
  textAlign: 'left',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-md)',
  '&:hover, &:focus-visible': { borderColor: 'var(--accent-main)' },
}
const nameLook = { flex: 1, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap', fontSize: 13 }

function InputTile({ input, onOpen }: { input: VideoInputConfig; onOpen: () => void }) {
  const { id, kind, name } = input
  const status = useEditorStore((state) => state.videoInputStatus[id]?.status ?? 'offline')
  return (
    <ButtonBase aria-label={name} onClick={onOpen} sx={tileLook}>
      <LiveInputPreviewTile input={input} owner={`settings-preview-list-${id}`} />
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.75, '& > svg': { fontSize: 16 } }}>
        {iconOfInput(kind)}
        <Box sx={nameLook}>{name}</Box>
        <StatusDot status={status} />
        <Hint>{inputStatusText(kind, status)}</Hint>
      </Box>
    </ButtonBase>
  )
}

export function VideoInputsList() {
  const inputs = useEditorStore((state) => state.videoInputs)
  const [openId, setOpenId] = useState<string | null>(null)
  const turnTo = (id: string | null) => {
    // What was pressed goes away, and the keys must stay in the settings.
    document.activeElement?.closest<HTMLElement>('[tabindex="-1"]')?.focus()
    setOpenId(id)
  }
  const [isAdding, setIsAdding] = useState(false)
  useEffect(() => startVideoInputWatcher(), [])
  const open = inputs.find(({ id }) => id === openId)
  if (open) return <VideoInputDetail input={open} onBack={() => turnTo(null)} />
  const onAdded = (id: string) => {
    setIsAdding(false)
    setOpenId(id)
  }
  return (
    <Box sx={{ ...stackLook, gap: 2 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: 2 }}>
        <Hint>Named cameras, screens, and NDI sources you can put on any fill.</Hint>
        <Button size="small" variant="outlined" startIcon={<Add />} onClick={() => setIsAdding(true)}>
          Add Input
        </Button>
      </Box>
      {!inputs.length && (
        <Box sx={{ ...stackLook, py: 6, textAlign: 'center' }}>
          No video inputs yet
          <Hint>Add a webcam, screen, or NDI source to use it as a live fill anywhere in the editor.</Hint>
        </Box>
      )}
      <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fill, minmax(220px, 1fr))', gap: 1.5 }}>
        {inputs.map((input) => (
          <InputTile key={input.id} input={input} onOpen={() => turnTo(input.id)} />
        ))}
      </Box>
      {isAdding && <AddVideoInputDialog onAdded={onAdded} onClose={() => setIsAdding(false)} />}
    </Box>
  )
}
