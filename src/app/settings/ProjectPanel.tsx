import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { lazy } from 'react'
import { BrandSettingsSection, ProjectSharingSection } from '../../brands/index.ts'
import { executeProjectRename } from '../../hooks/projectFolder/createHeskFile.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { loadPackOriginPanel } from '../../packs/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { getProjectListing } from '../../services/projectFolder/library/projectListing.ts'
import { Card, Row } from './parts.tsx'
import { useCommittedText } from './useCommittedText.ts'

const PackOriginPanel = lazy(async () => ({ default: await loadPackOriginPanel() }))

async function rename(name: string): Promise<void> {
  const { currentProjectPath: path } = useEditorStore.getState()
  if (!name || !path) return
  try {
    await executeProjectRename(await getWorkspaceRoot(), { path }, name)
    await getProjectListing().refresh()
  } catch (error) {
    toastService.error(error instanceof Error ? error.message : String(error))
  }
}

/** The project that is open now. */
export function ProjectPanel({ onClose }: { onClose: () => void }) {
  const name = useEditorStore((state) => state.currentProjectName)
  const path = useEditorStore((state) => state.currentProjectPath)
  const field = useCommittedText(name ?? '', (text) => void rename(text))
  return (
    <>
      <PackOriginPanel onLeave={onClose} />
      <TextField
        {...field}
        label="Name"
        slotProps={{ inputLabel: { shrink: true } }}
        sx={{ mt: 1, mb: 2.5, width: 320 }}
      />
      {path && (
        <Card>
          <Row icon={<FolderOutlined />} title="Folder" text={path}>
            <Button color="inherit" onClick={() => void globalThis.desktopAPI?.showItemInFolder(path)}>
              Show
            </Button>
          </Row>
        </Card>
      )}
      <ProjectSharingSection />
      <BrandSettingsSection />
    </>
  )
}
