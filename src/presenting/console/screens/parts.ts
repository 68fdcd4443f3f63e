import type SvgIcon from '@mui/material/SvgIcon'
import type { ComponentType } from 'react'
import { create } from 'zustand'
import type { DestinationKind, OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { joined } from '../../../ui/requests/joined.ts'

/** A tab of the panel at the foot of the program's column. */
export interface ConsoleTab {
  name: string
  /** From left to right. */
  order: number
  Icon: typeof SvgIcon
  Panel: ComponentType
  /** What waits there; it is shown while another tab is open. */
  useCount?: (isOpen: boolean) => number
}

/** What other areas bring to the console; null leaves it out. */
export const consoleParts = joined<{
  /** Above the program: the live session of the audience service. */
  SessionHeader: ComponentType | null
  /** Below the buttons: what that session has to say. */
  SessionNotices: ComponentType | null
  /** Last of what scrolls: who drives it, while that asks nothing of anybody. */
  SessionDriver: ComponentType | null
  /** Over the program's picture. */
  ProgramCover: ComponentType | null
  tabs: readonly ConsoleTab[]
}>({ SessionHeader: null, SessionNotices: null, SessionDriver: null, ProgramCover: null, tabs: [] })
export const addConsoleTabs = (tabs: readonly ConsoleTab[]): void =>
  consoleParts.join({ tabs: [...consoleParts().tabs, ...tabs] })

export const useOpenTab = create<{ name: string | null }>(() => ({ name: 'Overlays' }))
/** Null leaves only the row of tabs. */
export const openConsoleTab = (name: string | null): void => useOpenTab.setState({ name })

/** The settings of the audience's outputs, by their kind. */
export const outputKindSettings: Partial<Record<DestinationKind, ComponentType<{ destination: OutputDestination }>>> =
  {}
