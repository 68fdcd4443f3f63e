import Box from '@mui/material/Box'
import { useEffect, useRef, useState, useSyncExternalStore, type ReactNode } from 'react'
import { RenderEngineFallback } from '../../../ui/preview/RenderEngineFallback.tsx'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { lastRecoveryEvent, LIVE_OUTPUT_SURFACE, onRecoveryEvent } from '../../output/deviceRecovery.ts'
import {
  attachLiveOutputCanvas,
  detachLiveOutputCanvas,
  ensureLiveOutputRenderer,
  restartLiveOutputRenderer,
} from './liveOutput.ts'

const cover = { position: 'absolute', inset: 0, display: 'grid', placeItems: 'center', fontSize: 13 } as const

function useLiveOutput(host: React.RefObject<HTMLElement | null>) {
  const [error, setError] = useState<unknown>(null)
  const recovery = useSyncExternalStore(onRecoveryEvent, () => lastRecoveryEvent(LIVE_OUTPUT_SURFACE))
  const fail = (reason: unknown) => {
    console.error('[ControlRenderCanvas] live output renderer failed to start:', reason)
    setError(reason)
  }
  useEffect(() => {
    const element = host.current!
    attachLiveOutputCanvas(element)
    ensureLiveOutputRenderer().catch(fail)
    return () => detachLiveOutputCanvas(element)
  }, [host])
  return {
    hasFailed: error !== null || recovery?.phase === 'failed',
    isRecovering: recovery?.phase === 'lost' || recovery?.phase === 'recovering',
    retry: () => {
      setError(null)
      restartLiveOutputRenderer().catch(fail)
    },
  }
}

/** The program as outputs draw it, transitions included. */
export function ControlRenderCanvas({ topRightOverlay }: { topRightOverlay?: ReactNode }) {
  const host = useRef<HTMLDivElement>(null)
  const { hasFailed, isRecovering, retry } = useLiveOutput(host)
  const aspect = useEditorStore(({ ctrlActiveRenderState: { width, height } }) => `${width}/${height}`)
  const isEmpty = useEditorStore(
    ({ ctrlActiveRenderState: state }) =>
      !state.layers.length && !state.overlayLayers?.length && !state.backgroundEnabled,
  )
  return (
    <Box
      data-testid="control-render-canvas"
      sx={{
        position: 'relative',
        width: '100%',
        aspectRatio: aspect,
        overflow: 'hidden',
        borderRadius: 'var(--radius-md)',
        bgcolor: '#000000',
      }}
    >
      <Box ref={host} role="img" aria-label="Program picture" sx={{ position: 'absolute', inset: 0 }} />
      {!hasFailed && isEmpty && <Box sx={{ ...cover, color: 'rgba(255,255,255,0.5)' }}>No Hesk content active</Box>}
      {!hasFailed && isRecovering && (
        <Box
          role="status"
          data-testid="live-output-recovering"
          sx={{ ...cover, color: '#ffffff', bgcolor: 'rgba(0,0,0,0.6)' }}
        >
          Output lost — recovering…
        </Box>
      )}
      {hasFailed && <RenderEngineFallback compact dark onRetry={retry} />}
      {topRightOverlay && <Box sx={{ position: 'absolute', top: 8, right: 8 }}>{topRightOverlay}</Box>}
    </Box>
  )
}
