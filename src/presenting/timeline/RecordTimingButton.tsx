import FiberManualRecord from '@mui/icons-material/FiberManualRecord'
import Button from '@mui/material/Button'
import { tlArmRecording } from './recording.ts'
import { usePresentationPlayState } from './usePresentationPlayState.ts'

export function RecordTimingButton({ onArmed }: { onArmed: () => void }) {
  const { ctx, viewer, recording, playing } = usePresentationPlayState()
  if (viewer || !ctx.file || ctx.trivia) return null
  const onArm = () => {
    tlArmRecording()
    onArmed()
  }
  return (
    <Button
      fullWidth
      variant="outlined"
      color="inherit"
      startIcon={<FiberManualRecord color="error" />}
      disabled={recording !== null || playing}
      onClick={onArm}
      sx={{ my: 1 }}
    >
      {ctx.canPlay ? 'Re-record timing' : 'Record timing'}
    </Button>
  )
}
