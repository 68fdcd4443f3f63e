import CloudDownloadOutlined from '@mui/icons-material/CloudDownloadOutlined'
import LockOutlined from '@mui/icons-material/LockOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { copySharedProject } from '../../services/projectFolder/project/copySharedProject.ts'
import { openProjectAtPath } from '../files/openProject.ts'

interface BannerProps {
  icon: ReactNode
  text: string
  action: string
  isBusy: boolean
  act: () => void
}
const Banner = ({ icon, text, action, isBusy, act }: BannerProps) => (
  <Box
    role="status"
    sx={{
      display: 'flex',
      alignItems: 'center',
      gap: 1.5,
      px: 2,
      py: 0.5,
      bgcolor: 'var(--bg-elevated)',
      borderBottom: 1,
      borderColor: 'divider',
    }}
  >
    {icon}
    <Typography sx={{ flex: 1 }}>{text}</Typography>
    <Button size="small" variant="outlined" loading={isBusy} onClick={act} sx={{ flexShrink: 0 }}>
      {action}
    </Button>
  </Box>
)

function ReadOnlyProjectBanner({ path }: { path: string }) {
  useLibraryRevision()
  const [isCopying, setIsCopying] = useState(false)
  const shared = getLibraryService().sharedProjectForPath(path)
  if (!shared?.readOnly) return null
  const saveCopy = async () => {
    setIsCopying(true)
    try {
      await openProjectAtPath(
        await copySharedProject(path, lastSegment(path) || shared.label, await getWorkspaceRoot()),
      )
    } catch (error) {
      toastService.error(`Could not save a copy: ${errorText(error)}`)
    }
    setIsCopying(false)
  }
  return (
    <Banner
      icon={<LockOutlined fontSize="small" color="warning" />}
      text={`Read-only · shared by ${shared.label} · Save a copy to edit`}
      action="Save a copy…"
      isBusy={isCopying}
      act={() => void saveCopy()}
    />
  )
}

/** Also "Dropbox (Team)" and "Dropbox-Personal". */
const isInDropbox = (path: string) => /[\\/]Dropbox(?:[ -][^\\/]*)?[\\/]/.test(path)

function OnlineOnlyProjectBanner({ path }: { path: string }) {
  const [round, setRound] = useState(0)
  const { answer, isPending } = useLatestAnswer(round, async () => globalThis.desktopAPI?.project.scanOnlineOnly(path))
  if (!answer?.onlineOnly) return null
  return (
    <Banner
      icon={<CloudDownloadOutlined fontSize="small" color="primary" />}
      text={`Dropbox is still downloading this project — ${answer.onlineOnly} of ${answer.total} files are online-only, so opening is slow. In Dropbox, right-click the Hesk Editor folder → Make available offline.`}
      action="Recheck"
      isBusy={isPending}
      act={() => setRound(round + 1)}
    />
  )
}

/** What a person must know about the open project's folder. */
export function ProjectBanners() {
  const path = useEditorStore((state) => state.currentProjectPath)
  if (!path) return null
  return (
    // A slow scan of the project before must not show over this one.
    <div key={path}>
      <ReadOnlyProjectBanner path={path} />
      {isInDropbox(path) && <OnlineOnlyProjectBanner path={path} />}
    </div>
  )
}
