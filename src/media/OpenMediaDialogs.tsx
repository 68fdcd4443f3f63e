import Close from '@mui/icons-material/Close'
import Dialog from '@mui/material/Dialog'
import IconButton from '@mui/material/IconButton'
import { AssetCleanupDialog } from './contents/AssetCleanupDialog.tsx'
import { ProjectContentsView } from './contents/ProjectContentsView.tsx'
import { mediaDialogs, useMediaDialogs } from './mediaDialogs.ts'
import { useAssetService } from './useProjectAssets.ts'

const closeContents = () => mediaDialogs.close('contents')

export function OpenMediaDialogs() {
  const { contents, cleanup } = useMediaDialogs()
  const assets = useAssetService()
  return (
    <>
      {contents && (
        <Dialog
          open
          fullWidth
          maxWidth="lg"
          onClose={closeContents}
          slotProps={{
            paper: { 'aria-label': 'Project contents', sx: { height: '100%' } },
          }}
        >
          <ProjectContentsView onOpened={closeContents} cornerRoom={32} />
          <IconButton
            aria-label="Close"
            size="small"
            onClick={closeContents}
            sx={{ position: 'absolute', top: 16, right: 14 }}
          >
            <Close />
          </IconButton>
        </Dialog>
      )}
      {cleanup && assets && <AssetCleanupDialog assetService={assets} onClose={() => mediaDialogs.close('cleanup')} />}
    </>
  )
}
