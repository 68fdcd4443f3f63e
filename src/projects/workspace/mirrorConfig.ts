import { lastEditorModeKey } from '../../hooks/editorStore/modeSlice.ts'
import type { AppConfig } from '../../services/app/config.ts'
import { readLocal, writeLocal, writeLocalText } from '../../services/app/localValues.ts'

const connectionKey = 'pp_connection_settings'
const translationKey = 'hesk-editor-scripture-translation'

/** What parts of the page read from its own storage, brought in line with another workspace's settings. */
export function mirrorConfigToLocalStorage(config: AppConfig): void {
  const { host, port, autoConnect } = (config.connectedServices.proPresenter ?? {}) as Record<string, unknown>
  writeLocal(connectionKey, {
    ...readLocal<object>(connectionKey),
    host: host ?? 'localhost',
    port: port ?? 1025,
    autoConnect: autoConnect ?? true,
  })
  writeLocalText(translationKey, config.scriptureTranslation)
  writeLocalText(lastEditorModeKey, config.lastEditorMode)
}
