import { SettingsRegistry } from '../app/settingsRegistry.ts'
import { toastService } from '../app/toastService.ts'
import { isRecord } from '../../model/equality.ts'
import type { ProviderBinding } from './records.ts'
import { readBindings, runProviderAction, showControlPorts } from './runActions.ts'

export interface Macro {
  id: string
  name: string
  actions: ProviderBinding[]
}

const isMacro = (value: unknown): value is Macro => isRecord(value) && typeof value['id'] === 'string'

export const macroRegistry = new SettingsRegistry<{ macros: Macro[] }>({
  fileName: 'macros.json',
  owner: 'macros',
  createSeed: () => ({ macros: [] }),
  parse(file) {
    if (!isRecord(file) || !Array.isArray(file['macros']) || !file['macros'].every(isMacro)) return null
    const macros = file['macros'].map((one) => ({
      ...one,
      name: one.name || 'Macro',
      actions: readBindings(one.actions),
    }))
    return { ...file, macros }
  },
})

const none: readonly Macro[] = []
/** Empty until they are read. */
export const listMacros = (): readonly Macro[] => macroRegistry.current?.macros ?? none
/** In place of those that were known before; what another computer has added to the workspace since stays. */
export function saveMacros(macros: Macro[], former: readonly Macro[] = listMacros()): Promise<unknown> {
  const known = new Set([...former, ...macros].map(({ id }) => id))
  return macroRegistry.change((file) => ({
    ...file,
    macros: [...macros, ...file.macros.filter(({ id }) => !known.has(id))],
  }))
}

const running = new Set<string>()

/** A step that fails is told, and the rest go on. One that runs is not started again, which also ends circles. */
export async function runMacro(macroId: string): Promise<void> {
  if (showControlPorts.relay({ id: 'ov_macro', args: { macroId } }) || running.has(macroId)) return
  running.add(macroId)
  try {
    const isMeant = ({ id }: Macro) => id === macroId
    const macro =
      (await macroRegistry.load()).macros.find(isMeant) ?? (await macroRegistry.refresh()).macros.find(isMeant)
    if (!macro) return toastService.error('That macro is not there any more.')
    for (const action of macro.actions) await runProviderAction(action)
  } finally {
    running.delete(macroId)
  }
}
