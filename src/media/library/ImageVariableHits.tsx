import ImageOutlined from '@mui/icons-material/ImageOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { createFill } from '../../fills/createFill.ts'
import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { withLayerFills } from '../../layers/fillLists.ts'
import { toastService } from '../../services/app/toastService.ts'
import { liveValues } from '../../services/liveValues.ts'
import { createMediaLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import { focusRing, Picture } from '../parts.tsx'
import { searchImageVariables, type ImageVariableHit } from './imageVariables.ts'
import { useLibraryActions } from './libraryActions.ts'

const naturalSize = { width: 512, height: 512 }
function placeVariable({ providerId, variableId, name }: ImageVariableHit): void {
  const state = useEditorStore.getState()
  if (!state.activeSlideId) return toastService.error('Open a slide to add this media to.')
  const layer = createMediaLayer({
    media: { kind: 'image', src: '', name },
    canvasSize: getActiveCanvasSize(state),
    naturalSize,
  })
  const image = { src: '', fit: 'contain', assetRef: { binding: { providerId, variableId } } }
  state.addLayer({ ...layer, ...withLayerFills(layer, [createFill('image', { image })]) })
}

function Row({ hit }: { hit: ImageVariableHit }) {
  const hasPicture = /^(data:|https?:\/\/)/i.test(hit.value)
  return (
    <ButtonBase
      onClick={() => placeVariable(hit)}
      sx={{ ...focusRing, justifyContent: 'flex-start', gap: 1, p: 0.5, textAlign: 'left' }}
    >
      <Box sx={{ position: 'relative', width: 32, height: 32, flexShrink: 0 }}>
        <Picture url={hasPicture ? hit.value : null} instead={<ImageOutlined />} />
      </Box>
      <Box sx={{ minWidth: 0 }}>
        <Typography noWrap>{hit.name}</Typography>
        <Typography noWrap variant="caption" component="p" color="text.secondary">
          {hit.providerLabel}
          {!hasPicture && ' — live once a session starts'}
        </Typography>
      </Box>
    </ButtonBase>
  )
}

/** Pictures that a connected service changes while the slide is shown. */
export function ImageVariableHits({ query }: { query: string }) {
  if (useLibraryActions().isPicking) return null
  return searchImageVariables(liveValues.scope().providers, query).map((hit) => (
    <Row key={`${hit.providerId}:${hit.variableId}`} hit={hit} />
  ))
}
