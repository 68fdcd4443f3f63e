import Box from '@mui/material/Box'
import { useSyncExternalStore } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { slideBuildStepCount } from '../../../layers/buildSteps.ts'
import type { Layer } from '../../../layers/layer.ts'
import { textBindingOf } from '../../../layers/textBinding.ts'
import { layoutTextLayer } from '../../../renderer/text/layoutTextLayer.ts'
import { shownTextLayer } from '../../../renderer/text/shownText.ts'
import { isTextLayer, type TextLayer, type TextLayout } from '../../../renderer/text/textLayout.ts'
import { fontGeneration, onFontsChanged } from '../../../services/fonts/fontRegistry.ts'
import { readLanguages } from '../typing/textBox.ts'
import { LayerFrames } from './LayerFrames.tsx'

/** How much of a text is beyond its box, in the language that is being edited and with the fonts that are there now. */
export function useOversetOf(): (layer: TextLayer) => TextLayout['overset'] {
  const { active: activeLanguage, primary: primaryLanguage } = useEditorStore(useShallow(readLanguages))
  useSyncExternalStore(onFontsChanged, fontGeneration)
  return (layer) => layoutTextLayer(shownTextLayer(layer, { activeLanguage, primaryLanguage })).overset
}

const chip = {
  position: 'absolute',
  top: 0,
  px: 0.75,
  fontSize: '0.6875rem',
  fontWeight: 600,
  lineHeight: '18px',
  whiteSpace: 'nowrap',
  borderRadius: '9px',
} as const

export function OversetBadges() {
  const layers = useEditorStore((state) => state.layers)
  const editedId = useEditorStore((state) => state.textEditTargetId)
  const oversetOf = useOversetOf()
  // What a live value says is not in the layer, so its own words tell nothing.
  const texts = layers
    .filter(isTextLayer)
    .filter((layer) => layer.visible && layer.id !== editedId && !textBindingOf(layer)?.template)
  return texts.map((layer) => {
    const { isOverset, oversetLines: count } = oversetOf(layer)
    if (!isOverset) return null
    const words = count > 1 ? `${count} lines overflow` : '1 line overflows'
    return (
      <LayerFrames key={layer.id} layerIds={[layer.id]} mark="data-overset-badge-wrapper">
        <Box
          role="status"
          aria-label={words}
          sx={{
            ...chip,
            right: 0,
            transform: 'translate(25%, -130%)',
            color: 'warning.contrastText',
            bgcolor: 'warning.main',
          }}
        >
          {words}
        </Box>
      </LayerFrames>
    )
  })
}

/** The click that brings a layer in; for one that comes line by line, the first and the last. */
function buildLabel(layer: Layer): string | null {
  const last = slideBuildStepCount([layer])
  const first = Math.max(1, (layer as { buildStep?: number }).buildStep ?? 0)
  if (!last) return null
  return first < last ? `${first}–${last}` : String(last)
}

export function BuildBadges() {
  const layers = useEditorStore((state) => (state.buildPanelExpanded ? state.layers : null))
  return layers?.map((layer) => {
    const label = buildLabel(layer)
    if (!label) return null
    return (
      <LayerFrames key={layer.id} layerIds={[layer.id]} mark="data-build-badge-wrapper">
        <Box
          role="status"
          aria-label={`Appears on click ${label}`}
          sx={{ ...chip, left: 0, transform: 'translate(-50%, -50%)', color: '#ffffff', bgcolor: 'primary.main' }}
        >
          {label}
        </Box>
      </LayerFrames>
    )
  })
}
