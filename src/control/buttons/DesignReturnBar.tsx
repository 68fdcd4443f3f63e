import ArrowBack from '@mui/icons-material/ArrowBack'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { returnToConsole } from '../../presenting/console/index.ts'
import { IconAction } from '../../presenting/console/screens/index.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { labelOf } from './buttonActions.ts'
import { ctrlFinishButtonDesign, designedButton } from './buttonDesign.ts'

const look = {
  flex: 'none',
  display: 'flex',
  alignItems: 'center',
  gap: 1,
  px: 1.5,
  bgcolor: 'var(--bg-elevated)',
  borderBottom: '1px solid var(--border-subtle)',
}
const back = () => void returnToConsole()

const ButtonDesignBar = ({ buttonLabel }: { buttonLabel: string }) => (
  <Box role="toolbar" aria-label="Designing Button" sx={{ ...look, height: 56 }}>
    <IconAction label="Leave the button's design" Icon={Close} onClick={back} />
    Designing Button
    <Chip size="small" label={buttonLabel} />
    <QuietButton sx={{ ml: 'auto' }} onClick={back}>
      Cancel
    </QuietButton>
    <MainButton onClick={() => void ctrlFinishButtonDesign()}>Done</MainButton>
  </Box>
)

/** Above the canvas, while it shows something that was opened from the console. */
export function DesignReturnBar() {
  const button = useEditorStore(designedButton)
  const name = useEditorStore((state) => state.ctrlReturnContext?.presentationName)
  if (button) return <ButtonDesignBar buttonLabel={labelOf(button)} />
  return (
    <Box sx={{ ...look, height: 34 }}>
      <Button size="small" startIcon={<ArrowBack />} onClick={back}>{`Back to ${name}`}</Button>
    </Box>
  )
}
