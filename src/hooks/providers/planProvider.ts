import { hasHost } from '../../services/app/hasHost.ts'
import { readLocal, removeLocal, writeLocal } from '../../services/app/localValues.ts'
import { Provider } from '../../services/providers/Provider.ts'
import { ProviderRegistry } from '../../services/providers/ProviderRegistry.ts'
import type { ProviderVariable } from '../../services/providers/records.ts'
import { runningPlaylist } from '../playlists/runningPlaylist.ts'
import { useEditorStore } from '../useEditorStore.ts'

const keptKey = 'hesk-plan-values'
const refreshEveryMs = 15 * 60_000
// What talks to the service comes when it is needed: the window starts without it.
const load = () => import('../../services/planningCenter/planVariables.ts')

/**
 * Texts can show what the plan of the coming service says. The last answer is kept for the Sunday on which the network
 * is down.
 */
export function startPlanProvider(): () => void {
  const provider = new Provider({ id: 'pco', label: 'Planning Center' })
  provider.setVariables(readLocal<ProviderVariable[]>(keptKey) ?? [])
  const refresh = async () => {
    const variables = await (await load()).readPlanVariables()
    if (!variables) return
    provider.setVariables(variables)
    writeLocal(keptKey, variables)
  }
  const refreshQuietly = () =>
    refresh().catch((error: unknown) => console.warn('[plan] The coming service could not be read:', error))
  /** A sermon or a video leaves the song before it the current one. */
  const followSong = async (itemId: string | null) => {
    const item = runningPlaylist(useEditorStore.getState())?.items.find(({ id }) => id === itemId)
    if (item?.kind !== 'item' || !item.pcoOrigin?.songId || !item.pcoOrigin.itemId) return
    const variables = await (await load()).planVariablesDuring(item.pcoOrigin.itemId)
    if (variables) provider.setVariables(variables)
  }
  const onSignInOrOut = async () => {
    if (!(await load()).isSignedIn()) {
      removeLocal(keptKey)
      provider.setVariables([])
    }
    await refreshQuietly()
  }
  const ends = [ProviderRegistry.register(provider)]
  if (hasHost()) {
    void refreshQuietly()
    const timer = setInterval(refreshQuietly, refreshEveryMs)
    const listen = () => void onSignInOrOut()
    globalThis.addEventListener?.('pco-auth-changed', listen)
    const unfollow = useEditorStore.subscribe(({ ovcActiveItemId }, before) => {
      if (ovcActiveItemId !== before.ovcActiveItemId) void followSong(ovcActiveItemId)
    })
    ends.push(() => {
      unfollow()
      clearInterval(timer)
      globalThis.removeEventListener?.('pco-auth-changed', listen)
    })
  }
  return () => ends.forEach((end) => end())
}
