import Box from '@mui/material/Box'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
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
        <DialogFrame isBare title="Project contents" maxWidth="lg" onClose={closeContents} paperSx={{ height: '100%' }}>
          <Box sx={{ flex: 1, minHeight: 0, mt: -2 }}>
            <ProjectContentsView onOpened={closeContents} />
          </Box>
        </DialogFrame>
      )}
      {cleanup && assets && <AssetCleanupDialog assetService={assets} onClose={() => mediaDialogs.close('cleanup')} />}
    </>
  )
}
