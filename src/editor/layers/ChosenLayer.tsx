import Box from '@mui/material/Box'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { listOutermost } from '../../layers/layerTree.ts'
import { placeLayers } from '../canvas/stage.ts'
import { RoleField } from './RoleField.tsx'

/** What the list of layers can't show of the one that is chosen: its role. */
export function ChosenLayer() {
  const layer = useEditorStore((state) => {
    const chosen = listOutermost(placeLayers(state.layers).tree, state.selectedLayerIds)
    return chosen.length === 1 ? chosen[0]! : null
  })
  if (!layer) return null
  return (
    <Box sx={{ p: 1, pl: 1.5, fontSize: 'var(--font-size-sm)', borderTop: '1px solid var(--border-default)' }}>
      <RoleField layer={layer} />
    </Box>
  )
}
