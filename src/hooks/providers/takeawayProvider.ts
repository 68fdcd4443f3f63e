import { Provider } from '../../services/providers/Provider.ts'
import { ProviderRegistry } from '../../services/providers/ProviderRegistry.ts'
import type { ProviderVariable } from '../../services/providers/records.ts'
import type { EditorState } from '../editorStore/state.ts'
import { useEditorStore } from '../useEditorStore.ts'

const names = {
  presentationName: 'Presentation Name',
  date: 'Date',
  churchName: 'Church Name',
  churchUrl: 'Church URL',
  serviceTimes: 'Service Times',
}
export type TakeawayValues = Partial<Record<keyof typeof names, string>>

export const takeawayVariables = (values: TakeawayValues): ProviderVariable[] =>
  Object.entries(names).map(([id, name]) => ({
    id,
    name,
    value: values[id as keyof typeof names] ?? '',
    shape: 'text',
    category: 'content',
    priority: 50,
  }))

export const presentationNameOf = ({ files, activeFileId }: EditorState): string =>
  files.find(({ id }) => id === activeFileId)?.name || 'Presentation'
export function churchNameOf({ brandSnapshots, activeBrandId }: EditorState): string {
  const name = brandSnapshots.find(({ brandId }) => brandId === activeBrandId)?.brandMeta?.kit?.['churchName']
  return typeof name === 'string' ? name : ''
}
export const todayInWords = (): string =>
  new Date().toLocaleDateString(undefined, { year: 'numeric', month: 'long', day: 'numeric' })

/** What the cards of a takeaway show while they are designed; an export brings the values that were typed for it. */
export function startTakeawayProvider(): () => void {
  const provider = new Provider({ id: 'takeaway', label: 'Takeaway' })
  const refresh = (state: EditorState) => {
    const presentationName = state.activeFileId ? presentationNameOf(state) : 'Sunday Service'
    provider.setVariables(
      takeawayVariables({ presentationName, churchName: churchNameOf(state), date: todayInWords() }),
    )
  }
  refresh(useEditorStore.getState())
  const followed = ['files', 'activeFileId', 'brandSnapshots', 'activeBrandId'] as const
  const ends = [
    useEditorStore.subscribe((state, before) => {
      if (followed.some((field) => state[field] !== before[field])) refresh(state)
    }),
    ProviderRegistry.register(provider),
  ]
  return () => ends.forEach((end) => end())
}
