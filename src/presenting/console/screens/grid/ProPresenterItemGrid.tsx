import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { proPresenterAt } from '../../../../services/proPresenter/network/proPresenterSystem.ts'
import { caption, centred, tileColumns } from '../controls.tsx'

interface Props {
  ppRef: { uuid: string; label: string }
}

/** The slides' pictures, null where one has not come. Undefined while their number is unknown. */
function useProPresenterSlides(uuid: string): (string | null)[] | undefined {
  const [pictures, setPictures] = useState<(string | null)[]>()
  useEffect(() => {
    const { ppHost: host, ppPort: port } = useEditorStore.getState()
    const proPresenter = proPresenterAt({ host, port })
    const held: (string | null)[] = []
    let isShown = true
    const load = async () => {
      const detail = await proPresenter.getPresentationDetail(uuid).catch(() => null)
      held.push(...Array.from({ length: detail?.slideCount ?? 0 }, () => null))
      setPictures([...held])
      // One after the other: the machine that is asked is presenting.
      for (const index of held.keys()) {
        if (!isShown) return
        const url = await proPresenter.getSlideThumbnail(uuid, index)
        held[index] = url
        setPictures([...held])
      }
    }
    const loaded = load()
    return () => {
      isShown = false
      void loaded.then(() => held.forEach((url) => url && URL.revokeObjectURL(url)))
    }
  }, [uuid])
  return pictures
}

function Slides({ ppRef: { uuid, label } }: Props) {
  const pictures = useProPresenterSlides(uuid)
  if (!pictures?.length)
    return <Box sx={centred}>{pictures ? `Couldn't load "${label}" from ProPresenter.` : `Loading "${label}"…`}</Box>
  return (
    <Box sx={{ p: 1.5 }}>
      <Box sx={{ ...caption, mb: 1 }}>
        {`${label} · ProPresenter · ${pictures.length} slide${pictures.length === 1 ? '' : 's'}`}
      </Box>
      <Box sx={{ display: 'grid', gridTemplateColumns: tileColumns, gap: 1.5 }}>
        {pictures.map((url, index) => (
          <Box key={index} sx={{ aspectRatio: '16 / 9', bgcolor: '#000000', borderRadius: 1, overflow: 'hidden' }}>
            {url && <img src={url} alt={`Slide ${index + 1}`} width="100%" />}
          </Box>
        ))}
      </Box>
    </Box>
  )
}

/** A presentation whose file is not on this computer, as ProPresenter pictures it. */
export function ProPresenterItemGrid({ ppRef }: Props) {
  const isConnected = useEditorStore((state) => state.ppStatus === 'connected')
  if (isConnected) return <Slides key={ppRef.uuid} ppRef={ppRef} />
  return (
    <Box sx={{ ...centred, gap: 1 }}>
      Connect ProPresenter to load this deck
      <Box sx={caption}>{ppRef.label}</Box>
      <Button variant="outlined" onClick={() => void useEditorStore.getState().discoverAndConnect()}>
        Connect
      </Button>
    </Box>
  )
}
