import { useState } from 'react'
import { defaultNameOf, type QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import {
  addToOpenFile,
  pourEmptyRole,
  pourSubmission,
  type QuickCreateBuildResult,
} from '../../hooks/quickCreate/submissionSlides.ts'
import { keepClocks } from '../../hooks/quickCreate/slideClocks.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { createFromQuickCreate, isLibraryFirstContent } from './createFromQuickCreate.ts'
import { openFileChoice } from './openFileChoice.ts'
import { QuickCreateDialog } from './QuickCreateDialog.tsx'
import { QuickCreateSaveDialog } from './QuickCreateSaveDialog.tsx'
import { closeQuickCreateWizard, type QuickCreateOpening } from './quickCreateState.ts'

async function add(pouring: Promise<QuickCreateBuildResult>): Promise<void> {
  if (!(await addToOpenFile(pouring)).length) throw new Error('Nothing could be created from those details.')
  closeQuickCreateWizard()
}

function IntoOpenFile({ type, options, values }: QuickCreateOpening) {
  const [{ themeId, formatIds }] = useState(() => openFileChoice(useEditorStore.getState()))
  return (
    <QuickCreateDialog
      title="Add slides"
      submitLabel="Add"
      initialType={type}
      initialOptions={options}
      initialValues={values}
      initialThemeId={themeId}
      formatIds={formatIds}
      onClose={closeQuickCreateWizard}
      onCreate={(submission) => add(pourSubmission(submission))}
      onSkip={(submission) => add(pourEmptyRole(submission))}
    />
  )
}

/** The details stay below the question where to save: a change of mind or a failure loses nothing. */
function IntoNewFile({ type, options, values }: QuickCreateOpening) {
  const [pending, setPending] = useState<QuickCreateSubmission | null>(null)
  return (
    <>
      <QuickCreateDialog
        title="Quick create"
        submitLabel="Continue"
        initialType={type}
        initialOptions={options}
        initialValues={values}
        initialThemeId={useEditorStore.getState().activeThemeId}
        onClose={closeQuickCreateWizard}
        onCreate={setPending}
      />
      {pending && (
        <QuickCreateSaveDialog
          initialName={defaultNameOf(pending)}
          isLibraryFirstContent={isLibraryFirstContent(pending.role)}
          onClose={() => setPending(null)}
          onCreate={async (name, location) => {
            await createFromQuickCreate(pending, name, location)
            keepClocks(pending.options.clocks)
            closeQuickCreateWizard()
            toastService.success(
              pending.request || pending.role === 'game' ? `“${name}” is ready in the editor.` : 'Ready in the editor.',
            )
          }}
        />
      )}
    </>
  )
}

export const OpenQuickCreate = (opening: QuickCreateOpening) =>
  opening.into === 'open-file' ? <IntoOpenFile {...opening} /> : <IntoNewFile {...opening} />
