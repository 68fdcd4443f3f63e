import Box from '@mui/material/Box'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { caption, ChoiceChip } from '../screens/controls.tsx'
import { programNameOf } from '../tools/showTools.ts'
import { chooseSlideSource, useRemoteShow } from './remoteShow.ts'

const types = [null, 'propresenter', 'freeshow'] as const
const nameOf = (type: string | null) => (type ? programNameOf(type) : 'Hesk Editor')

/** Only where there is another program to choose. */
export function SlideSourceChip() {
  const isExternal = useRemoteShow((state) => state.isExternal)
  const chosen = useEditorStore((state) => (isExternal ? state.ctrlBackendType : null))
  const hasOther = useEditorStore(({ ppStatus, fsStatus }) => ppStatus === 'connected' || fsStatus === 'connected')
  if (!hasOther && !isExternal) return null
  const entries = () =>
    types.map((type) => ({ label: nameOf(type), isOn: type === chosen, act: () => chooseSlideSource(type) }))
  return (
    <Box sx={{ ...caption, display: 'flex', alignItems: 'center', gap: 1, px: 1.5, pt: 1 }}>
      Slides of
      <ChoiceChip name="Slides of" tip="The program that the console drives" label={nameOf(chosen)} entries={entries} />
    </Box>
  )
}
