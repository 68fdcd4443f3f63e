import { lastEditorModeKey } from '../../hooks/editorStore/modeSlice.ts'
import type { AppConfig } from '../../services/app/config.ts'
import { readLocal, writeLocal } from '../../services/app/localValues.ts'

const connectionKey = 'pp_connection_settings'
const translationKey = 'hesk-editor-scripture-translation'

/** As it stands: readers of these keys expect no quotes. */
function keepText(key: string, text: string | undefined): void {
  try {
    if (text) localStorage.setItem(key, text)
    else localStorage.removeItem(key)
  } catch {
    // The next start is less comfortable.
  }
}

/** What parts of the page read from its own storage, brought in line with another workspace's settings. */
export function mirrorConfigToLocalStorage(config: AppConfig): void {
  const { host, port, autoConnect } = (config.connectedServices.proPresenter ?? {}) as Record<string, unknown>
  writeLocal(connectionKey, {
    ...readLocal<object>(connectionKey),
    host: host ?? 'localhost',
    port: port ?? 1025,
    autoConnect: autoConnect ?? true,
  })
  keepText(translationKey, config.scriptureTranslation)
  keepText(lastEditorModeKey, config.lastEditorMode)
}
