/** For command files: the area's own index.ts loads all commands, which would wait for each other. */
export { command, isOnCanvas, type Command, type CommandContext } from './command.ts'
