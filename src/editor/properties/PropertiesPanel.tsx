import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { lazy, Suspense } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { loadPageSectionsPanel } from '../../website/index.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { listOutermost } from '../../layers/layerTree.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { placeLayers } from '../canvas/stage.ts'
import { StageExtraSection } from './layout/StageExtraSection.tsx'
import { useOpenSections } from './openSections.ts'
import { PaintLook } from './PaintLook.tsx'
import { sectionsFor, type PropertySection } from './section.ts'
import { SectionFrame } from './SectionFrame.tsx'
import { useRecordShapeParams } from './shape/useRecordShapeParams.ts'
import { SlideBackgroundSection } from './SlideBackgroundSection.tsx'
import { SlideCreditsSection, SlideNotesSection } from './SlideNotesAndCredits.tsx'
import { TextFlowSection } from './text/TextFlowSection.tsx'
import { TextLook } from './TextLook.tsx'
import { TranslationSection } from './TranslationSection.tsx'

const PageSectionsPanel = lazy(async () => ({ default: await loadPageSectionsPanel() }))

const { getState } = useEditorStore
const pushHistory = () => getState().pushHistory()

function LayerSections({ layer, isAlone }: { layer: Layer; isAlone: boolean }) {
  const opened = useOpenSections()
  const isOpen = ({ key, isOpenAtFirst = false }: PropertySection) => opened[key] ?? isOpenAtFirst
  const onChange = (patch: Partial<Layer>) => getState().updateLayer(layer.id, patch)
  const onTextChange = (patch: Partial<TextRecord>) => {
    const text = getState().layers.find(({ id }) => id === layer.id)?.text
    if (text) onChange({ text: { ...text, ...patch } })
  }
  return sectionsFor(layer)
    .filter(({ servesSeveral }) => isAlone || servesSeveral)
    .map((section) => (
      <SectionFrame
        key={section.key}
        sectionKey={section.key}
        title={section.title}
        summary={<Suspense>{section.Summary && <section.Summary layer={layer} />}</Suspense>}
        isOpen={isOpen(section)}
        onToggle={() => useOpenSections.setState({ [section.key]: !isOpen(section) })}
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
  const texts = layers.filter(({ type }) => type === 'text')
  const painted = layers.filter(
    ({ type, action }) => type === 'vector' || (type === 'shape' && !action) || (type === 'frame' && layers.length > 1),
  )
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
  const pageFileId = useEditorStore(
    (state) => state.files.find(({ id, page }) => page && id === state.activeFileId)?.id,
  )
  useRecordShapeParams(chosen[0])
  if (!slideId) return null
  if (!chosen.length)
    return (
      <>
        <Suspense>{pageFileId && <PageSectionsPanel fileId={pageFileId} />}</Suspense>
        <SlideBackgroundSection />
        <TextFlowSection />
        <TranslationSection />
        <Box key={slideId} sx={{ borderTop: '1px solid var(--border-default)' }}>
          <StageExtraSection slideId={slideId} />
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
      <LayerSections layer={layer} isAlone={chosen.length === 1} />
    </>
  )
}
