import { useEffect } from 'react'
import { runCommand } from '../../ui/commands/registry.ts'

/** What the system's own menu is asked for, where there is one. A string without a command does nothing. */
export function useNativeMenuActions(): void {
  useEffect(() => globalThis.desktopAPI?.onMenuAction?.((action) => void runCommand(action)), [])
}
