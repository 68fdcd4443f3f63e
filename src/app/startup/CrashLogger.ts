import { errorLogger } from '../../services/app/errorLogger.ts'

/** Earlier crashes in the console of the new session, where whoever helps the user looks first. */
export function CrashLogger(): void {
  const logs = errorLogger.getLogs()
  if (logs.length === 0) return
  console.groupCollapsed(`[CrashLogger] ${logs.length} crash logs:`)
  for (const [index, { timestamp, userAction, error, stack, editorState }] of logs.entries()) {
    const time = new Date(timestamp).toLocaleString()
    console.log(`  ${index + 1}. [${time}] ${userAction ?? 'Error'}: ${error}`)
    if (stack) console.log('     Stack:', stack)
    if (editorState) console.log('     Context:', editorState)
  }
  console.groupEnd()
}
