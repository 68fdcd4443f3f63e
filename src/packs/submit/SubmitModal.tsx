import CheckCircleOutlined from '@mui/icons-material/CheckCircleOutlined'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import FormControlLabel from '@mui/material/FormControlLabel'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { offersDeliverable } from '../../exports/packs/index.ts'
import { useProjectFolderContext } from '../../hooks/projectFolder/useProjectFolderV2.tsx'
import { useAuth } from '../../hooks/useAuth.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { Submitted } from '../../services/packs/submission/submitPack.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { withSharingConsent } from '../../model/sharingTerms.ts'
import type { ProvenanceOptions } from '../../services/projectFolder/packages/shareFields.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { SignInToSubmit, WorkProgress } from '../WorkProgress.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { CatalogueFields, UpdateFields } from './CatalogueFields.tsx'
import { FeaturedImages, withValidFeatured } from './FeaturedImages.tsx'
import { FontChips } from './FontChips.tsx'
import { runSubmission, type SubmissionProgress } from './runSubmission.ts'
import { ShareReviewDialog } from './ShareReviewDialog.tsx'
import { SharingFields, SwitchRow } from '../../ui/fields/SharingFields.tsx'
import { createSubmitForm, findFormProblem, type FormProps, type SubmitForm } from './submitForm.ts'
import { usePreparedPack, type PreparedPack } from './usePreparedPack.ts'

const { getState } = useEditorStore
const close = () => getState().closeSubmitModal()
const column = { display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', alignContent: 'start', gap: 1.5 }

const Heading = ({ children }: { children: ReactNode }) => (
  <Typography variant="subtitle1" component="h3" sx={{ '&:not(:first-child)': { mt: 1 } }}>
    {children}
  </Typography>
)

function Fields({ prepared, ...props }: FormProps & { prepared: PreparedPack }) {
  const { form, change } = props
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 3fr) minmax(0, 2fr)', gap: 4 }}>
      <Box sx={column}>
        <Heading>In the catalog</Heading>
        <CatalogueFields {...props} />
        <Heading>Sharing</Heading>
        <SharingFields terms={form.sharing} onChange={(sharing) => change({ sharing })} />
      </Box>
      <Box sx={column}>
        <Heading>Featured Images</Heading>
        <FeaturedImages {...props} choices={prepared.choices} isWorking={prepared.working !== null} />
        {prepared.fonts.length > 0 && <Heading>Fonts</Heading>}
        <FontChips fonts={prepared.fonts} />
        <Heading>Options</Heading>
        <SwitchRow
          label="Include ProPresenter bundles"
          isOn={form.includesProPresenter}
          set={(isOn) => change({ includesProPresenter: isOn })}
        />
        {offersDeliverable('psd', 'design') && (
          <SwitchRow
            label="Include Photoshop files"
            isOn={form.includesPhotoshop}
            set={(isOn) => change({ includesPhotoshop: isOn })}
          />
        )}
        <UpdateFields {...props} />
      </Box>
    </Box>
  )
}

const Consent = ({ form, change }: FormProps) => (
  <FormControlLabel
    label="I have permission to share everything in this project with other churches — including any photos of people."
    control={
      <Checkbox
        size="small"
        checked={Boolean(form.sharing.consentAffirmedAt)}
        onChange={(_event, isGiven) => change({ sharing: withSharingConsent(form.sharing, isGiven) })}
      />
    }
  />
)

const successText = ({ message }: Submitted, isUpdate: boolean) =>
  message ?? (isUpdate ? 'Pack updated!' : 'Submitted successfully!')

function Success({ result, isUpdate }: { result: Submitted; isUpdate: boolean }) {
  const isLive = isUpdate && (result.status ?? 'publish') === 'publish'
  return (
    <DialogContent role="status" sx={{ display: 'grid', justifyItems: 'center', gap: 1, py: 4, textAlign: 'center' }}>
      <CheckCircleOutlined color="success" sx={{ fontSize: 44 }} />
      <Typography variant="h5" component="p">
        {successText(result, isUpdate)}
      </Typography>
      <Typography sx={{ color: 'text.secondary' }}>
        {isLive ? 'The new version is in the catalog now.' : 'It appears in the catalog once Vantry has looked at it.'}
      </Typography>
      <MainButton autoFocus onClick={close} sx={{ mt: 2 }}>
        Done
      </MainButton>
    </DialogContent>
  )
}

function useSubmission(service: ProjectService, form: SubmitForm) {
  const [step, setStep] = useState<'form' | 'review' | SubmissionProgress | Submitted>('form')
  const [error, setError] = useState<string | null>(null)
  const review = () => {
    const problem = findFormProblem(form)
    setError(problem)
    if (!problem) setStep('review')
  }
  const submit = async (provenance: ProvenanceOptions) => {
    setStep({ phase: 'preparing', text: 'Preparing submission…', percent: 0, taskId: '' })
    try {
      const result = await runSubmission(service, form, provenance, setStep)
      setStep(result ?? 'form')
      if (result && !getState().submitModalOpen) toastService.success(successText(result, form.isUpdate))
    } catch (failure) {
      console.error('Submit error:', failure)
      const text = errorText(failure, 'Submission failed')
      setStep('form')
      setError(text)
      if (!getState().submitModalOpen) toastService.error(text)
    }
  }
  const [progress, result] = [
    typeof step === 'object' && 'phase' in step && step,
    typeof step === 'object' && 'success' in step && step,
  ]
  return { isReviewing: step === 'review', progress, result, error, review, submit, backToForm: () => setStep('form') }
}

function Running({ progress }: { progress: SubmissionProgress }) {
  return (
    <DialogActions sx={{ gap: 1, pt: 2 }}>
      <WorkProgress {...progress} />
      <QuietButton disabled={!progress.taskId} onClick={() => getState().cancelTask(progress.taskId)}>
        Cancel
      </QuietButton>
      <MainButton disabled={progress.phase === 'preparing'} onClick={close}>
        Go on in the background
      </MainButton>
    </DialogActions>
  )
}

function SubmitDialog({
  service,
  manifest,
  isInCloud,
}: {
  service: ProjectService
  manifest: ProjectManifest
  isInCloud: boolean
}) {
  const { isAuthenticated } = useAuth()
  const prepared = usePreparedPack(service)
  const [entered, setEntered] = useState(() => createSubmitForm(manifest))
  const form = prepared.working ? entered : withValidFeatured(entered, prepared.choices)
  const props = { form, change: (part: Partial<SubmitForm>) => setEntered((former) => ({ ...former, ...part })) }
  const { isReviewing, progress, result, error, review, submit, backToForm } = useSubmission(service, form)
  const problem = prepared.problem ?? error
  return (
    <DialogFrame
      title="Submit to Vantry"
      isBare
      ignoresBackdrop
      isBusy={Boolean(progress)}
      onClose={close}
      maxWidth={result ? 'xs' : 'md'}
    >
      {result ? (
        <Success result={result} isUpdate={form.isUpdate} />
      ) : (
        <>
          <DialogContent dividers inert={Boolean(progress)} sx={{ opacity: progress ? 0.5 : 1 }}>
            <Fields {...props} prepared={prepared} />
          </DialogContent>
          <Box hidden={Boolean(progress)} sx={{ px: 3, pt: 1 }}>
            {isAuthenticated ? <Consent {...props} /> : <SignInToSubmit />}
            {problem && <Alert severity="error">{problem}</Alert>}
          </Box>
          {progress ? (
            <Running progress={progress} />
          ) : (
            <DialogActions sx={{ gap: 1 }}>
              {prepared.working && <WorkProgress {...prepared.working} />}
              <QuietButton onClick={close}>Cancel</QuietButton>
              <MainButton disabled={!isAuthenticated || Boolean(prepared.working ?? prepared.problem)} onClick={review}>
                Submit
              </MainButton>
            </DialogActions>
          )}
        </>
      )}
      {isReviewing && (
        <ShareReviewDialog
          service={service}
          cloudBackendActive={isInCloud}
          onCancel={backToForm}
          onConfirm={(kept) => void submit(kept)}
        />
      )}
    </DialogFrame>
  )
}

/** Sends the open project to the maker's catalogue as a pack. */
export function SubmitModal() {
  const { projectService, project, storageMode } = useProjectFolderContext()
  if (!projectService || !project) return null
  return (
    <SubmitDialog key={project.id} service={projectService} manifest={project} isInCloud={storageMode === 'dropbox'} />
  )
}
