import NearMeOutlined from '@mui/icons-material/NearMeOutlined'
import TouchAppOutlined from '@mui/icons-material/TouchAppOutlined'
import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import { useEffect, useRef, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { RailButton, RailCorner, RailMenu } from './RailButton.tsx'

const interactLabel = "Interact — click a button's real states (I)"

/** Another file is there to be edited, not to be clicked through. */
function useSelectModeInNewFiles(): void {
  const fileId = useEditorStore((state) => state.activeFileId)
  const lastFileId = useRef(fileId)
  useEffect(() => {
    if (lastFileId.current === fileId) return
    lastFileId.current = fileId
    const state = useEditorStore.getState()
    if (state.interactionMode === 'interact') state.setInteractionMode('select')
  }, [fileId])
}

interface Props {
  isSelectToolActive: boolean
  onSelectTool: () => void
  isDisabled?: boolean
}

/** Between editing what is on the slide and using it as the audience will. */
export function InteractModeToggle({ isSelectToolActive, onSelectTool, isDisabled = false }: Props) {
  const mode = useEditorStore((state) => state.interactionMode)
  const shownState = useEditorStore(
    ({ previewLayerState: one, previewLayerStates: several }) => (one ?? several?.[0])?.state,
  )
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  useSelectModeInNewFiles()
  const isInteracting = mode === 'interact'
  const choose = (next: 'select' | 'interact') => {
    setAnchor(null)
    useEditorStore.getState().setInteractionMode(next)
    onSelectTool()
  }
  return (
    <>
      <RailButton
        label="Select"
        hint={isInteracting ? 'Back to Select (V)' : 'Select (V)'}
        Icon={isInteracting ? TouchAppOutlined : NearMeOutlined}
        isOn={isInteracting || isSelectToolActive}
        isDisabled={isDisabled}
        onClick={() => choose('select')}
        corner={
          <RailCorner
            label={interactLabel}
            isOpen={anchor !== null}
            isOn={isInteracting || isSelectToolActive}
            onOpen={setAnchor}
          />
        }
      />
      {isInteracting && (
        <Box
          role="status"
          sx={{
            width: 56,
            overflowWrap: 'anywhere',
            fontSize: 10,
            fontWeight: 700,
            textAlign: 'center',
            color: 'primary.main',
          }}
        >
          {shownState ? `Showing: ${shownState}` : 'Interact'}
        </Box>
      )}
      <RailMenu anchor={anchor} onClose={() => setAnchor(null)}>
        <MenuItem selected={!isInteracting} onClick={() => choose('select')}>
          Select (V)
        </MenuItem>
        <MenuItem selected={isInteracting} onClick={() => choose('interact')}>
          {interactLabel}
        </MenuItem>
      </RailMenu>
    </>
  )
}
