import Box from '@mui/material/Box'
import Slider from '@mui/material/Slider'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreFile } from '../../model/records.ts'
import { exportPorts } from '../exportPorts.ts'
import { chordChartOptionsFor, defaultDocumentOptions } from '../pdf/pdfOptions.ts'
import { Choice } from '../../ui/fields/Choice.tsx'
import { ExportOptionsPanel, type PdfPanel } from './ExportOptionsPanel.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'

const rasters = [
  { value: 'jpg', label: 'JPG (smaller)' },
  { value: 'png', label: 'PNG (sharper)' },
] as const
const contentsChoices = [
  { value: 'chordChart', label: 'Chord Chart' },
  { value: 'slides', label: 'Slides' },
] as const

/** What a PDF of the file can show, and how. */
export function usePdfOptions(file: StoreFile, hasSlides: boolean) {
  const songKey = exportPorts.chordChart?.songKeyOf(file) ?? null
  const [contents, setContents] = useState<'chordChart' | 'slides'>(() =>
    hasSlides && useEditorStore.getState().editorMode !== 'document' ? 'slides' : 'chordChart',
  )
  const [slides, setSlides] = useState<{ rasterFormat: 'jpg' | 'png'; scale: number }>({
    rasterFormat: 'jpg',
    scale: 1,
  })
  const [document, setDocument] = useState(defaultDocumentOptions)
  const [chart, setChart] = useState(() => chordChartOptionsFor(songKey ?? 'C'))
  const panel: PdfPanel = songKey !== null ? contents : hasSlides ? 'slides' : 'document'
  const versions = chart.selectedVersions.length
  return {
    panel,
    contents: { value: contents, change: setContents, isOffered: songKey !== null && hasSlides },
    slides,
    setSlides,
    document: {
      options: document,
      onChange: setDocument,
      hasSlideLinks: exportPorts.documentPdf?.hasSlideLinks(file) ?? false,
    },
    chart: { options: chart, onChange: setChart },
    hasSeveralVersions: panel === 'chordChart' && versions > 1,
    canExport: panel === 'document' ? exportPorts.documentPdf !== null : versions > 0,
    writeWords: (): Promise<Blob> =>
      panel === 'document'
        ? exportPorts.documentPdf!.write(file, document)
        : exportPorts.chordChart!.write(file, chart),
  }
}
type PdfChoices = ReturnType<typeof usePdfOptions>

const SlidePages = ({ slides, setSlides }: Pick<PdfChoices, 'slides' | 'setSlides'>) => (
  <>
    <Section title="Page raster">
      <Choice
        label="Page raster"
        value={slides.rasterFormat}
        options={rasters}
        onChange={(rasterFormat) => setSlides({ ...slides, rasterFormat })}
      />
    </Section>
    <Section title={`Render scale (${slides.scale}×)`}>
      <Box sx={{ px: 1 }}>
        <Slider
          size="small"
          aria-label="Render scale"
          marks
          min={1}
          max={4}
          step={1}
          value={slides.scale}
          onChange={(_event, scale) => setSlides({ ...slides, scale: scale as number })}
        />
      </Box>
    </Section>
    <Typography sx={{ fontSize: 12, color: 'text.secondary' }}>
      Each slide becomes one page sized to its canvas. Mixed formats produce per-format PDFs bundled in a ZIP.
    </Typography>
  </>
)

export function PdfOptionsPanel({ pdf }: { pdf: PdfChoices }) {
  const { contents, panel, document, chart } = pdf
  return (
    <>
      {contents.isOffered && (
        <Section title="PDF contents">
          <Choice label="PDF contents" value={contents.value} options={contentsChoices} onChange={contents.change} />
        </Section>
      )}
      <ExportOptionsPanel variant={panel} document={document} chordChart={chart}>
        <SlidePages {...pdf} />
      </ExportOptionsPanel>
    </>
  )
}
