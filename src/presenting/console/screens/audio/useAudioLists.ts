import { useEffect, useState } from 'react'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { listAudioSources, passingSound, type AudioSourceRow } from '../../sound/audioSources.ts'

export const useAudioSources = (): AudioSourceRow[] =>
  listAudioSources(
    useEditorStore((state) => state.audioRoutes),
    passingSound.use().guests,
  )

/** Null until they are known; listed again when one is plugged in or out, and by the function beside them. */
export function useDevices<Device>(list: () => Promise<Device[]>): [devices: Device[] | null, rescan: () => void] {
  const [devices, setDevices] = useState<Device[] | null>(null)
  useEffect(() => {
    const look = () => void list().then(setDevices)
    look()
    navigator.mediaDevices?.addEventListener('devicechange', look)
    return () => navigator.mediaDevices?.removeEventListener('devicechange', look)
  }, [list])
  return [devices, () => void list().then(setDevices)]
}
