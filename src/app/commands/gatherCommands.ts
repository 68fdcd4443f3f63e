import type { Command } from '../../ui/commands/command.ts'
import { registerCommands } from '../../ui/commands/registry.ts'

const files = import.meta.glob<{ default: Command | Command[] }>('../../**/*.command.ts', { eager: true })

/** Every area's commands, as their files give them. */
export const givenCommands = (): Command[] => Object.values(files).flatMap((file) => file.default)
export const gatherCommands = (): void => registerCommands(givenCommands())
