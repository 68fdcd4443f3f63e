import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { listOutermost } from '../../layers/layerTree.ts'
import { placeLayers } from '../canvas/stage.ts'
import { ClipRow, findClip } from './ClipRow.tsx'
import { FillList, takesFills } from './FillList.tsx'
import { layerStyles, listLayerStyles, removeLayerStyle } from './layerStyles.ts'
import { RoleField } from './RoleField.tsx'

/** What the list of layers can't show of the one that is chosen: its role, its styles and how its clip plays. */
export function ChosenLayer() {
  const layer = useEditorStore((state) => {
    const chosen = listOutermost(placeLayers(state.layers).tree, state.selectedLayerIds)
    return chosen.length === 1 ? chosen[0]! : null
  })
  if (!layer) return null
  const styles = listLayerStyles(layer)
  const clip = findClip(layer)
  return (
    <Box
      sx={{
        display: 'grid',
        gap: 1,
        p: 1,
        pl: 1.5,
        fontSize: 'var(--font-size-sm)',
        borderBottom: '1px solid var(--border-default)',
      }}
    >
      <RoleField layer={layer} />
      {styles.length > 0 && (
        <Box role="group" aria-label="Styles" sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.5 }}>
          {styles.map((style) => (
            <Chip
              key={style}
              size="small"
              label={layerStyles[style]}
              title={`Remove ${layerStyles[style].toLowerCase()}`}
              onDelete={() => removeLayerStyle(layer.id, style)}
            />
          ))}
        </Box>
      )}
      {takesFills(layer) && <FillList layer={layer} />}
      {clip && <ClipRow key={clip.id} layer={layer} fill={clip} />}
    </Box>
  )
}
