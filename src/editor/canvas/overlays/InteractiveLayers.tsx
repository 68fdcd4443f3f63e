import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { readBindings, runProviderAction } from '../../../services/providers/runActions.ts'
import { resolveTextContent } from '../../../text/resolveText.ts'
import { focusRing } from '../../../ui/fields/fieldLook.ts'
import { isSkipped } from '../hitTest.ts'
import { placeLayers } from '../stage.ts'
import { LayerFrames } from './LayerFrames.tsx'

const fillsBox = {
  position: 'absolute',
  inset: 0,
  width: '100%',
  height: '100%',
  m: 0,
  border: 0,
  boxSizing: 'border-box',
  pointerEvents: 'auto',
} as const

async function runActions(layer: Layer): Promise<void> {
  // In their order, as the later may need what the earlier did.
  for (const action of readBindings([layer.action, (layer as { actions?: unknown }).actions].flat()))
    await runProviderAction(action)
}

/** The slide draws the button, among its other layers; this only takes the press. */
const SlideButton = ({ layer }: { layer: Layer }) => (
  <ButtonBase
    data-interactive-component=""
    aria-label={resolveTextContent(layer.text?.content) || 'Button'}
    onClick={({ currentTarget }) => {
      currentTarget.dataset['interacted'] = 'true'
      void runActions(layer)
    }}
    sx={{ ...fillsBox, ...focusRing, color: '#ffffff', '&:hover': { bgcolor: 'rgba(255, 255, 255, 0.1)' } }}
  />
)

/** To try out only: what is typed goes nowhere. */
function SlideInput({ layer: { input, name, height } }: { layer: Layer }) {
  const zoom = useEditorStore((state) => state.cameraZoom)
  const kind = input?.['inputType']
  return (
    <Box
      component="input"
      data-interactive-component=""
      aria-label={name}
      type={kind === 'email' || kind === 'number' ? kind : 'text'}
      placeholder={input?.placeholder || 'Your email'}
      sx={{
        ...fillsBox,
        px: 1,
        fontSize: Math.min(40, height * 0.4) * zoom,
        color: '#111111',
        bgcolor: '#ffffff',
        borderRadius: 1,
      }}
    />
  )
}

/** In Interact mode buttons and fields work as they will for the audience. */
export function InteractiveLayers() {
  const layers = useEditorStore((state) => (state.interactionMode === 'interact' ? state.layers : null))
  if (!layers) return null
  const placement = placeLayers(layers)
  return placement.topDown
    .filter((layer) => (layer.action || layer.type === 'input') && !isSkipped(layer, placement, { skipLocked: false }))
    .toReversed()
    .map((layer) => (
      <LayerFrames key={layer.id} layerIds={[layer.id]} mark="data-interactive-frame">
        {layer.action ? <SlideButton layer={layer} /> : <SlideInput layer={layer} />}
      </LayerFrames>
    ))
}
