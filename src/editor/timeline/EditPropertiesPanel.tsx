import EditClipModal from '../inspector/clip/EditClipModal.tsx'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import Typography from '@mui/material/Typography'
import { Suspense, useEffect, useState, type ReactNode } from 'react'
import type { Fill } from '../../fills/fill.ts'
import type { TimelineBlock, EditorTimelineProgram } from '../../hooks/timeline/editProgram.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { MediaBin } from '../../media/index.ts'
import { dissolve, editTiming, formatTimecode } from '../../motion/timeline/editing.ts'
import { counted, formatLength } from '../../services/app/amountTexts.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { MediaDragItem } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { Choice } from '../../ui/fields/Choice.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { InspectorCheckbox } from '../../ui/fields/InspectorCheckbox.tsx'
import { ClipInspectorSections } from '../inspector/clip/ClipInspectorSections.tsx'
import { useClipFacts } from '../inspector/clip/useClipFacts.ts'
import { layerFillStack, stackOperations } from '../inspector/fills/fillStack.ts'
import { edToggleLoop, playheadNow } from './editPlayback.ts'
import { addClipsToTimeline, tlSetCutTransition } from './timelineActions.ts'

const { getState } = useEditorStore
const lengthSources = {
  cue: 'the timeline',
  slide: 'the slide’s own duration',
  clip: 'its clip',
  interval: 'the presentation’s interval',
}

const Part = ({ title, children }: { title: string; children: ReactNode }) => (
  <Box
    component="section"
    aria-label={title}
    data-testid={`edit-properties-${title.toLowerCase()}`}
    sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 1, py: 1.5 }}
  >
    <Typography variant="subtitle2" component="h3">
      {title}
    </Typography>
    {children}
  </Box>
)
const factIds: Record<string, string> = { 'On screen': 'edit-properties-span', Length: 'edit-properties-length' }
const Facts = ({ rows }: { rows: Record<string, string | number | false> }) =>
  Object.entries(rows).map(
    ([label, value]) =>
      value !== false && (
        <Box
          key={label}
          sx={{ display: 'flex', justifyContent: 'space-between', fontSize: 12, fontVariantNumeric: 'tabular-nums' }}
        >
          <Box sx={{ color: 'text.secondary' }}>{label}</Box>
          <span data-testid={factIds[label]}>{value}</span>
        </Box>
      ),
  )
const LengthNote = ({ block }: { block: TimelineBlock }) => (
  <Hint>{`Length set by ${lengthSources[block.spans[0]!.lengthFrom]}.`}</Hint>
)

function ClipSettings({ layer, fill }: { layer: Layer; fill: Fill }) {
  const stack = layerFillStack(layer.id)
  return (
    <ClipInspectorSections
      {...{ layer, fill }}
      clipFacts={useClipFacts(fill.video!)}
      onUpdate={(patch, commit) => stackOperations(stack).update(fill.id, patch, commit)}
      onCommit={stack.commit}
    />
  )
}

function ClipBlockProperties({ block }: { block: TimelineBlock }) {
  const { layerId, fillId, key, startTime, endTime, rate } = block.clip!
  const layer = useEditorStore(({ layers, activeSlideId }) =>
    activeSlideId === block.slideId ? layers.find(({ id }) => id === layerId) : undefined,
  )
  const fill = layer && getLayerFills(layer).find(({ id }) => id === fillId)
  const outSec = useEditorStore(({ tlFileSeconds }) => endTime ?? tlFileSeconds[key])
  const isEditing = useEditorStore(({ trimModalTarget }) => Boolean(trimModalTarget))
  return (
    <>
      <Part title="Clip">
        <Typography noWrap>{block.name}</Typography>
        <Button
          size="small"
          variant="outlined"
          data-testid="edit-open-clip-editor"
          onClick={() => getState().openTrimModal({ layerId, fillId })}
        >
          Open clip editor…
        </Button>
      </Part>
      <Part title="Timing">
        <Facts
          rows={{
            In: formatTimecode(startTime * 1000),
            Out: outSec ? formatTimecode(outSec * 1000) : '—',
            Speed: `${rate}×`,
            'On screen': formatTimecode(block.endMs - block.startMs),
            'Starts at': formatTimecode(block.startMs),
          }}
        />
        <LengthNote block={block} />
      </Part>
      {layer && fill && <ClipSettings layer={layer} fill={fill} />}
      {isEditing && <EditClipModal layerId={layerId} fillId={fillId} />}
    </>
  )
}

function SlideBlockProperties({ block }: { block: TimelineBlock }) {
  const { name, startMs, endMs, transition, spans } = block
  return (
    <Part title="Slide">
      <Typography noWrap>{name}</Typography>
      <Facts
        rows={{
          'Stays for': formatLength((endMs - startMs) / 1000),
          'Starts at': formatTimecode(startMs),
          'Transition in': transition ? `${transition.preset} · ${transition.durationMs} ms` : 'Cut',
          Builds: spans.length > 1 && spans.length - 1,
        }}
      />
      <LengthNote block={block} />
      <Button
        size="small"
        variant="outlined"
        data-testid="edit-in-design"
        onClick={() => getState().setEditorMode('design')}
      >
        Edit in Design
      </Button>
    </Part>
  )
}

const cutKinds = [
  { value: 'cut', label: 'Cut' },
  { value: 'dissolve', label: 'Dissolve' },
]
function CutProperties({
  before,
  into: { name, startMs, transition, slideId },
}: {
  before: TimelineBlock
  into: TimelineBlock
}) {
  return (
    <Part title="Cut">
      <Typography>{`Into “${name}” at ${formatTimecode(startMs)}`}</Typography>
      {before.slideId === slideId ? (
        <Hint>Both sides show the same slide.</Hint>
      ) : (
        <Choice
          label="Transition"
          options={cutKinds}
          value={transition ? 'dissolve' : 'cut'}
          onChange={(type) => tlSetCutTransition(before.index, type === 'cut' ? { type } : dissolve)}
        />
      )}
      <Facts rows={{ Duration: transition !== null && `${transition.durationMs} ms` }} />
    </Part>
  )
}

function TimelineProperties({ program: { blocks, endMs, notes } }: { program: EditorTimelineProgram }) {
  const loops = useEditorStore(({ edLoop }) => edLoop)
  return (
    <Part title="Timeline">
      <Facts
        rows={{
          Length: formatTimecode(endMs),
          Blocks: `${blocks.length} (${counted(blocks.filter(({ clip }) => clip).length, 'clip')})`,
          'Frame rate': `${editTiming.fps} fps`,
        }}
      />
      <InspectorCheckbox label="Loop playback" checked={loops} onChange={edToggleLoop} />
      {notes.map((note) => (
        <Typography key={note} variant="body2" color="warning">
          {note}
        </Typography>
      ))}
      <Button size="small" variant="outlined" onClick={() => getState().edOpenExport()}>
        Export…
      </Button>
    </Part>
  )
}

const add = (item: MediaDragItem) =>
  void addClipsToTimeline({ item, files: [] }, playheadNow()).catch(() =>
    toastService.error('That could not be added to the timeline.'),
  )

export function EditPropertiesPanel({ program }: { program: EditorTimelineProgram }) {
  const selection = useEditorStore(({ tlSelection }) => tlSelection)
  const [tab, setTab] = useState(program.blocks.length ? 'properties' : 'media')
  const [block, next] = selection ? program.blocks.slice(selection.index) : []
  const slideId = selection?.kind === 'clip' ? block?.slideId : undefined
  useEffect(() => {
    if (slideId && slideId !== getState().activeSlideId) void getState().setActiveSlide(slideId)
  }, [slideId])
  useEffect(
    () =>
      useEditorStore.subscribe(
        ({ tlSelection }, before) =>
          tlSelection?.kind === 'clip' && tlSelection !== before.tlSelection && setTab('properties'),
      ),
    [],
  )
  const properties = () => {
    if (block && slideId)
      return block.clip ? <ClipBlockProperties key={slideId} block={block} /> : <SlideBlockProperties block={block} />
    return block && next ? <CutProperties before={block} into={next} /> : <TimelineProperties program={program} />
  }
  return (
    <Box
      data-testid="edit-properties"
      sx={{
        display: 'grid',
        gridTemplate: 'auto minmax(0, 1fr) / minmax(0, 1fr)',
        bgcolor: 'var(--bg-paper)',
        borderRadius: 'var(--radius-lg)',
      }}
    >
      <Tabs variant="fullWidth" value={tab} onChange={(_event, chosen: string) => setTab(chosen)}>
        <Tab value="properties" label="Properties" data-testid="edit-properties-tab-properties" />
        <Tab value="media" label="Media" data-testid="edit-properties-tab-media" />
      </Tabs>
      <Box sx={{ px: 1.5, overflowY: 'auto' }}>
        <Suspense fallback={null}>{tab === 'media' ? <MediaBin onAdd={add} /> : properties()}</Suspense>
      </Box>
    </Box>
  )
}
