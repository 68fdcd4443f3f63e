import CloudDownloadOutlined from '@mui/icons-material/CloudDownloadOutlined'
import Link from '@mui/icons-material/Link'
import Slideshow from '@mui/icons-material/Slideshow'
import Transform from '@mui/icons-material/Transform'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useState } from 'react'
import type { MediaPlacement } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { ensureSlideDisplayPreview } from '../../../previews/ensureSlideDisplayPreview.ts'
import { slideRefOf } from '../../../renderer/engine/slideRenders.ts'
import type { SlideRef } from '../../../renderer/ports.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { importRemoteMediaToAssets } from '../../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../../services/projectFolder/project/ProjectService.ts'
import { BindingPickerPopover } from '../../../ui/actions/BindingPickerPopover.tsx'
import { nameBinding } from '../../../ui/colors/useBoundColor.ts'
import { AlignmentGrid } from '../../../ui/fields/AlignmentGrid.tsx'
import { FieldRow, Hint } from '../../../ui/fields/fieldLayout.tsx'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { optionsOf, SelectField } from '../../../ui/fields/SelectField.tsx'
import { fillsOf } from '../../properties/layerPaint.ts'
import { pickMedia } from '../../properties/pickMedia.ts'
import type { FillEditorProps } from './fillStack.ts'
import { withBinding, withFitting, withMedia, without } from './mediaEdits.ts'
import { mediaName, MediaThumbnail } from './mediaOfFill.tsx'
import { SlideSourcePickerDialog } from './SlideSourcePickerDialog.tsx'

const fits = optionsOf<string>({ cover: 'Fill frame', contain: 'Fit inside', fill: 'Stretch' })

/** How a picture, a clip or a camera lies in its box. */
export function FitFields({ fill, onUpdate }: Pick<FillEditorProps, 'fill' | 'onUpdate'>) {
  const kind = fill.type as 'image' | 'video'
  const { fit = 'cover', align } = fill[kind] ?? {}
  const choose = (fitting: Pick<MediaPlacement, 'fit' | 'align'>) =>
    onUpdate((now) => ({ [kind]: withFitting(now[kind], fitting) }), true)
  return (
    <>
      <SelectField label="Fit" value={fit} options={fits} onChange={(next) => choose({ fit: next })} />
      {fit !== 'fill' && (
        <FieldRow label="Align">
          <AlignmentGrid value={align} onChange={(next) => choose({ align: next })} />
        </FieldRow>
      )}
    </>
  )
}

function DownloadButton({ fill, onUpdate }: FillEditorProps) {
  const [isBusy, setIsBusy] = useState(false)
  const kind = fill.type as 'image' | 'video'
  const { src = '', assetHash } = fill[kind] ?? {}
  const download = async () => {
    const assets = getCurrentProjectService()?.assetService
    if (!assets) return
    setIsBusy(true)
    const stored = await importRemoteMediaToAssets(
      { kind, src, name: mediaName({ src }) ?? `stock-${kind}`, source: 'stock' },
      assets,
    )
    setIsBusy(false)
    if (!stored?.assetHash) return toastService.error("Couldn't download that picture into the project.")
    // Another one may have been chosen meanwhile.
    onUpdate(
      (now) =>
        now[kind]?.src === src ? { [kind]: { ...now[kind], src: stored.src, assetHash: stored.assetHash } } : {},
      true,
    )
    toastService.success('Added to this project.')
  }
  if (assetHash || !/^https?:/.test(src)) return null
  return (
    <IconToggle name="Download into this project" disabled={isBusy} onClick={download}>
      <CloudDownloadOutlined />
    </IconToggle>
  )
}

const bindingOf = ({ image }: FillEditorProps['fill']) =>
  image?.assetRef && 'binding' in image.assetRef ? image.assetRef.binding : null

/** A picture may also come from a live value or from another slide. */
function OtherSources({ fill, onUpdate }: FillEditorProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [picksSlide, setPicksSlide] = useState(false)
  const binding = bindingOf(fill)
  const showSlide = ({ fileId, slideId, formatId }: Required<SlideRef>) => {
    const fit = fill.image?.fit ?? 'cover'
    const source = { kind: 'slide-render' as const, ref: { literal: { fileId, slideId, formatId, fit } } }
    onUpdate(({ image }) => ({ image: { src: '', ...without(image, ['assetRef']), fit, source } }), true)
    void ensureSlideDisplayPreview(fileId, slideId, formatId)
  }
  return (
    <>
      <IconToggle name="Use a slide as the fill" isOn={!!fill.image?.source} onClick={() => setPicksSlide(true)}>
        <Slideshow />
      </IconToggle>
      <IconToggle
        name="Bind the picture to a live value"
        isOn={!!binding}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
      >
        <Link />
      </IconToggle>
      <BindingPickerPopover
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        slotShape="image"
        value={binding}
        onChange={(picked) => onUpdate(({ image }) => ({ image: withBinding(image, picked) }), true)}
      />
      {picksSlide && <SlideSourcePickerDialog onPick={showSlide} onClose={() => setPicksSlide(false)} />}
    </>
  )
}

/** Where the picture or the clip of a fill comes from, and how it lies in its box. */
export function ImageFillControl(props: FillEditorProps) {
  const { fill, layer, onUpdate } = props
  const kind = fill.type as 'image' | 'video'
  const media = fill[kind] ?? {}
  const binding = bindingOf(fill)
  const shownSlide = useEditorStore(
    ({ slides }) => slides.find(({ id }) => id === slideRefOf(fill.image?.source)?.slideId)?.name,
  )
  const hasMedia = !!(media.src || media.assetHash || media.assetRef || media.source)
  const choose = async () => {
    const picked = await pickMedia(kind)
    if (picked) onUpdate((now) => withMedia(now, picked), true)
  }
  const place = () => {
    const state = useEditorStore.getState()
    state.closeTrimModal()
    state.enterFillEditMode(
      layer!.id,
      fillsOf(layer!).findIndex(({ id }) => id === fill.id),
      fill.id,
    )
  }
  return (
    <>
      {!media.source && <MediaThumbnail media={media} isClip={kind === 'video'} sx={{ width: '100%', height: 56 }} />}
      {media.source && <Hint>{`Shows the slide “${shownSlide ?? 'that was deleted'}”.`}</Hint>}
      {binding && <Hint>{`Follows ${nameBinding(binding)}.`}</Hint>}
      <Box sx={{ display: 'flex', gap: 0.25 }}>
        <Button
          size="small"
          variant="outlined"
          color="inherit"
          onClick={choose}
          sx={{ flex: 1, py: 0, borderColor: 'divider' }}
        >
          {hasMedia ? 'Replace…' : `Choose ${kind}…`}
        </Button>
        <DownloadButton {...props} />
        {kind === 'image' && <OtherSources {...props} />}
        <IconToggle name="Transform fill" disabled={!layer || !media.src || !!media.source} onClick={place}>
          <Transform />
        </IconToggle>
      </Box>
      <FitFields {...props} />
    </>
  )
}
