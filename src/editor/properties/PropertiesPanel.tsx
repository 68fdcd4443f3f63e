import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { Suspense, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { listOutermost } from '../../layers/layerTree.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { placeLayers } from '../canvas/stage.ts'
import { PaintLook } from './PaintLook.tsx'
import { sectionsFor, type PropertySection } from './section.ts'
import { SectionFrame } from './SectionFrame.tsx'
import { useRecordShapeParams } from './shape/useRecordShapeParams.ts'
import { SlideBackgroundSection } from './SlideBackgroundSection.tsx'
import { SlideCreditsSection, SlideNotesSection } from './SlideNotesAndCredits.tsx'
import { TextLook } from './TextLook.tsx'
import { TranslationSection } from './TranslationSection.tsx'

const { getState } = useEditorStore
const pushHistory = () => getState().pushHistory()

/** Blocks that a person opened stay open for the next layer. */
function useOpenSections() {
  const [toggled, setToggled] = useState<readonly string[]>([])
  return {
    isOpen: ({ key, isOpenAtFirst = false }: PropertySection) => toggled.includes(key) !== isOpenAtFirst,
    toggle: ({ key }: PropertySection) =>
      setToggled(toggled.includes(key) ? toggled.filter((one) => one !== key) : [...toggled, key]),
  }
}

function LayerSections({ layer }: { layer: Layer }) {
  const open = useOpenSections()
  const onChange = (patch: Partial<Layer>) => getState().updateLayer(layer.id, patch)
  const onTextChange = (patch: Partial<TextRecord>) => {
    const text = getState().layers.find(({ id }) => id === layer.id)?.text
    if (text) onChange({ text: { ...text, ...patch } })
  }
  return sectionsFor(layer).map((section) => (
    <SectionFrame
      key={section.key}
      sectionKey={section.key}
      title={section.title}
      isOpen={open.isOpen(section)}
      onToggle={() => open.toggle(section)}
    >
      {/* A field that is being edited belongs to its layer: the next one gets fields of its own. */}
      <Suspense>
        <section.Section key={layer.id} {...{ layer, onChange, onTextChange, pushHistory }} />
      </Suspense>
    </SectionFrame>
  ))
}

/** Colour and letters: what most people come for, so it is always open. */
function Look({ layers }: { layers: readonly Layer[] }) {
  const texts = layers.filter(({ text }) => text)
  const painted = layers.filter(({ type }) => type === 'shape' || type === 'vector' || type === 'frame')
  if (!texts.length && !painted.length) return null
  return (
    <Box
      component="section"
      data-section-panel="look"
      sx={{ display: 'grid', gap: 1, p: 1.5, borderBottom: '1px solid var(--border-default)' }}
    >
      {texts.length > 0 && <TextLook layers={texts} />}
      {painted.length > 0 && <PaintLook layers={painted} />}
    </Box>
  )
}

/** What is chosen on the slide; with nothing chosen, the slide itself. */
export function PropertiesPanel() {
  const chosen = useEditorStore(
    useShallow((state) =>
      state.selectedLayerIds.length ? listOutermost(placeLayers(state.layers).tree, state.selectedLayerIds) : [],
    ),
  )
  const slideId = useEditorStore((state) => state.slides.find(({ id }) => id === state.activeSlideId)?.id)
  useRecordShapeParams(chosen[0])
  if (!slideId) return null
  if (!chosen.length)
    return (
      <>
        <SlideBackgroundSection />
        <TranslationSection />
        <Box key={slideId} sx={{ borderTop: '1px solid var(--border-default)' }}>
          <SlideNotesSection slideId={slideId} />
          <SlideCreditsSection slideId={slideId} />
        </Box>
      </>
    )
  const [layer] = chosen as [Layer]
  return (
    <>
      <Typography noWrap component="h2" sx={{ px: 1.5, pt: 1.25, fontSize: 13, fontWeight: 600 }}>
        {chosen.length === 1 ? layer.name : `${chosen.length} layers`}
      </Typography>
      <Look key={chosen.map(({ id }) => id).join()} layers={chosen} />
      {chosen.length === 1 && <LayerSections layer={layer} />}
    </>
  )
}
