import type { ComponentType } from 'react'
import type { DestinationKind, OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'

/** What other areas bring to the console; null leaves it out. */
export const consoleParts: Record<
  /** In the bar: playing and recording a presentation's timing. */
  | 'TimelineControls'
  /** Above the program: the live session of the audience service. */
  | 'SessionHeader',
  ComponentType | null
> = { TimelineControls: null, SessionHeader: null }

/** The settings of outputs beside windows and displays, by their kind. */
export const outputKindSettings: Partial<Record<DestinationKind, ComponentType<{ destination: OutputDestination }>>> =
  {}
