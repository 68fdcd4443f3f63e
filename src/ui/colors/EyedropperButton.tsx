import Colorize from '@mui/icons-material/Colorize'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import { useSyncExternalStore } from 'react'
import { canvasEyedropper } from './eyedropper.ts'

export const useEyedropperArmed = (): boolean =>
  useSyncExternalStore(canvasEyedropper.subscribe, canvasEyedropper.isArmed)

interface SystemEyedropper {
  open(): Promise<{ sRGBHex: string }>
}
const systemEyedropper = (): (new () => SystemEyedropper) | undefined =>
  (globalThis as { EyeDropper?: new () => SystemEyedropper }).EyeDropper

interface Props {
  onColorPick: (color: string) => void
  size?: 'small' | 'medium'
  disabled?: boolean
}

/** Takes a colour from anywhere on the screen; where the system can't, from the slide. */
export function EyedropperButton({ onColorPick, size = 'small', disabled = false }: Props) {
  const isArmed = useEyedropperArmed()
  const System = systemEyedropper()
  const [sidePx, iconPx] = size === 'small' ? [28, 14] : [36, 18]
  const onCanvas = isArmed ? 'Click on the canvas to pick a color (Esc to cancel)' : 'Pick color from canvas'
  const title = System ? 'Pick color from screen' : onCanvas
  const pick = () => {
    if (System)
      new System().open().then(
        ({ sRGBHex }) => onColorPick(sRGBHex),
        () => {},
      )
    else if (isArmed) canvasEyedropper.cancel()
    else canvasEyedropper.arm(onColorPick)
  }
  return (
    <Tooltip title={title}>
      <span>
        <IconButton
          aria-label={title}
          aria-pressed={isArmed}
          disabled={disabled}
          onClick={pick}
          sx={{
            width: sidePx,
            height: sidePx,
            borderRadius: 'var(--radius-sm)',
            ...(isArmed && { color: 'primary.main' }),
          }}
        >
          <Colorize sx={{ fontSize: iconPx }} />
        </IconButton>
      </span>
    </Tooltip>
  )
}
