import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import Typography from '@mui/material/Typography'
import { useState, type ComponentType } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import type { BrandKitDraft } from '../../services/brands/brandKitDraft.ts'
import type { BrandManifest } from '../../services/brands/brandRecords.ts'
import { isBrandTemplate } from '../../services/brands/brandTemplates.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { useOpenManifest } from '../openManifest.ts'
import { BrandBasicsStep } from './BrandBasicsStep.tsx'
import { BrandKitLivePreview } from './BrandKitLivePreview.tsx'
import { BrandLogosStep } from './BrandLogosStep.tsx'
import { BrandPaletteStep } from './BrandPaletteStep.tsx'
import { BrandPhotosStep } from './BrandPhotosStep.tsx'
import { BrandReviewStep } from './BrandReviewStep.tsx'
import { BrandTypographyStep } from './BrandTypographyStep.tsx'
import type { StepProps } from './step.ts'
import { saveKitOfOpenProject, useKitDraft } from './useKitDraft.ts'

const steps: { title: string; Step: ComponentType<StepProps> }[] = [
  { title: 'Basics', Step: BrandBasicsStep },
  { title: 'Logos', Step: BrandLogosStep },
  { title: 'Colors', Step: BrandPaletteStep },
  { title: 'Fonts', Step: BrandTypographyStep },
  { title: 'Photos', Step: BrandPhotosStep },
  { title: 'Review', Step: BrandReviewStep },
]
interface Props {
  /** With the brand's name when it was saved. */
  onClose: (savedName?: string) => void
}

const BrandReadyStep = ({ name, onClose }: Props & { name: string }) => (
  <DialogFrame
    title={`${name} is ready`}
    onClose={() => onClose(name)}
    actions={
      <MainButton autoFocus onClick={() => onClose(name)}>
        Done
      </MainButton>
    }
  >
    <Typography color="textSecondary">
      Your kit is saved on this project and pinned for sharing. Other projects can subscribe from their Assets panel's
      Brands tab; publish version updates in Settings ▸ Project. Re-run this wizard any time to refine the kit.
    </Typography>
  </DialogFrame>
)

const askToDiscard = () =>
  confirmService.confirm({
    title: 'Discard the changes to your brand kit?',
    body: 'They are saved when you finish.',
    confirmLabel: 'Discard',
  })
function whyUnfinished({ name, photos, sharing }: BrandKitDraft): string | null {
  if (!name.trim()) return 'Give the brand a name in Basics to finish.'
  return photos.length && !sharing.consentAffirmed ? 'Confirm that you may share the photos to finish.' : null
}

function Steps({ manifest, onClose }: Props & { manifest: BrandManifest }) {
  const props = useKitDraft(manifest.brandMeta)
  const { draft } = props
  const [opened] = useState(() => ({
    draft,
    templates: manifest.isBrand ? useEditorStore.getState().slides.filter(isBrandTemplate) : [],
  }))
  const [at, setAt] = useState(0)
  const [saving, setSaving] = useState<'busy' | 'done' | Error | null>(null)
  if (saving === 'done') return <BrandReadyStep name={draft.name.trim()} onClose={onClose} />
  const { title, Step } = steps[at]!
  const isLast = at === steps.length - 1
  const lacks = isLast && whyUnfinished(draft)
  const finish = () => {
    setSaving('busy')
    saveKitOfOpenProject(draft).then(() => setSaving('done'), setSaving)
  }
  const close = async () => (draft === opened.draft || (await askToDiscard())) && onClose()
  return (
    <DialogFrame
      title="Brand kit"
      subtitle={`Saved in the project ${manifest.name}`}
      maxWidth="md"
      ignoresBackdrop
      isBusy={saving === 'busy'}
      onClose={() => void close()}
      paperSx={{ height: 680 }}
      top={
        <Tabs
          value={at}
          onChange={(_event, index: number) => setAt(index)}
          aria-label="Steps"
          variant="fullWidth"
          sx={{ borderBottom: '1px solid var(--border-default)' }}
        >
          {steps.map((step) => (
            <Tab key={step.title} label={step.title} sx={{ minWidth: 0 }} />
          ))}
        </Tabs>
      }
      contentSx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) 260px', gap: 3, alignItems: 'start', pt: 1.5 }}
      status={
        saving instanceof Error ? (
          <Alert severity="error">{`The brand kit was not saved: ${saving.message}`}</Alert>
        ) : (
          lacks && <Hint isWarning>{lacks}</Hint>
        )
      }
      actions={
        <>
          <QuietButton disabled={!at} onClick={() => setAt(at - 1)}>
            Back
          </QuietButton>
          {isLast ? (
            <MainButton disabled={Boolean(lacks)} loading={saving === 'busy'} onClick={finish}>
              Finish
            </MainButton>
          ) : (
            <MainButton onClick={() => setAt(at + 1)}>Next</MainButton>
          )}
        </>
      }
    >
      <Box role="tabpanel" aria-label={title} sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 2 }}>
        <Step {...props} />
      </Box>
      <Box sx={{ position: 'sticky', top: 0 }}>
        <BrandKitLivePreview {...props} templates={opened.templates} />
      </Box>
    </DialogFrame>
  )
}

/** Makes the open project a brand, and edits its kit. */
export function BrandKitWizard({ onClose }: Props) {
  const manifest = useOpenManifest()
  if (manifest) return <Steps key={manifest.id} {...{ manifest, onClose }} />
  return (
    <DialogFrame title="Brand kit" onClose={() => onClose()}>
      <Alert severity="info">A brand kit is saved in a project. Open or create one first.</Alert>
    </DialogFrame>
  )
}
