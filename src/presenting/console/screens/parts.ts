import type { ComponentType } from 'react'
import { ControlRenderCanvas } from '../program/ControlRenderCanvas.tsx'

/** What other parts bring to the console's right column; null leaves it out. */
export const consoleParts: {
  /** The program as the outputs draw it. Without it the slide's still stands there. */
  ProgramPicture: ComponentType | null
} = {
  ProgramPicture: ControlRenderCanvas,
}
