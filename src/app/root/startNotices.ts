import { toastService } from '../../services/app/toastService.ts'
import { clearUnsavedSession, readUnsavedSession } from '../../services/app/unsavedSession.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'

const crashText =
  'Hesk Editor restarted after a crash. Your projects are safe — if anything looks off, use Help ▸ Report a Bug so we can fix it.'
const lostListText =
  'The list of your shared projects can’t be read any more. The projects are safe — bring each back with File ▸ Open Folder.'

async function tell(): Promise<void> {
  const unsaved = readUnsavedSession()
  // At once: from now on the mark is this session's own.
  if (unsaved) clearUnsavedSession()
  const crash = await globalThis.desktopAPI?.takeCrashMarker?.().catch(() => null)
  const shared = await globalThis.desktopAPI?.sharedProjects?.list().catch(() => null)
  const name = unsaved && (lastSegment(unsaved.projectPath) || 'your project')
  const texts = [
    crash && crashText,
    shared?.registryLost && lostListText,
    name && `Previous session may have had unsaved changes in "${name}". Check your project for missing edits.`,
  ].filter(Boolean)
  // In one note: each would take the place of the one before.
  if (texts.length) toastService.warning(texts.join('\n'), 4000 + 5000 * texts.length)
}

let told: Promise<void> | null = null
/** How the last session ended, once for the window. */
export const tellHowLastSessionEnded = (): Promise<void> => (told ??= tell())
