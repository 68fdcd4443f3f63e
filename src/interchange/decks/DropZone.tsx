import UploadFileOutlined from '@mui/icons-material/UploadFileOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useRef, useState, type DragEvent, type ReactNode } from 'react'

const zoneLook = {
  display: 'grid',
  placeItems: 'center',
  alignContent: 'center',
  gap: 0.75,
  minHeight: 220,
  p: 3,
  border: '2px dashed',
  borderRadius: 'var(--radius-lg)',
  textAlign: 'center',
} as const
export const BusyZone = ({ children }: { children: ReactNode }) => (
  <Box sx={{ ...zoneLook, borderColor: 'divider', gap: 1.5 }}>{children}</Box>
)
export const Quiet = ({ children }: { children: string }) => (
  <Typography variant="body2" sx={{ color: 'text.secondary', textAlign: 'center' }}>
    {children}
  </Typography>
)

interface Props {
  accept: string
  onFile: (file: File | undefined) => void
  children: ReactNode
}
export function DropZone({ accept, onFile, children }: Props) {
  const [isOver, setOver] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)
  const drag = (event: DragEvent) => {
    event.preventDefault()
    event.stopPropagation()
    setOver(event.type === 'dragover')
    if (event.type === 'drop') onFile(event.dataTransfer.files[0])
  }
  const choose = (input: HTMLInputElement) => {
    onFile(input.files?.[0])
    input.value = ''
  }
  const look = isOver ? { borderColor: 'primary.main', bgcolor: 'action.selected' } : { borderColor: 'divider' }
  return (
    <>
      <Box
        onClick={() => chooser.current!.click()}
        onDragOver={drag}
        onDragLeave={drag}
        onDrop={drag}
        sx={{ ...zoneLook, ...look, cursor: 'pointer' }}
      >
        <UploadFileOutlined sx={{ fontSize: 48, color: 'text.disabled' }} />
        {children}
        <Button variant="outlined" autoFocus>
          Browse Files
        </Button>
      </Box>
      <input ref={chooser} hidden type="file" accept={accept} onChange={({ target }) => choose(target)} />
    </>
  )
}
