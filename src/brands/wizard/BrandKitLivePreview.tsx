import Box from '@mui/material/Box'
import { useEffect } from 'react'
import { gradientValueToFillGradient } from '../../layers/swatches/propagateSwatch.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { DraftFont } from '../../services/brands/brandKitDraft.ts'
import { ensureFontReady } from '../../services/fonts/fontReadiness.ts'
import { gradientCss } from '../../ui/colors/gradientStops.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { SlidePreviewStrip } from '../../ui/preview/SlidePreviewStrip.tsx'
import { cssFamily, type StepProps } from './step.ts'

type Props = Pick<StepProps, 'draft' | 'thumbs'>
const usualColors = { primary: '#3b6fd4', secondary: '#aab4c4', background: '#14171f', text: '#ffffff' }
const card = {
  aspectRatio: '16 / 9',
  borderRadius: 1.5,
  overflow: 'hidden',
  border: '1px solid var(--border-default)',
  display: 'flex',
}

function SampleCards({ draft, thumbs }: Props) {
  const { fonts, logos, gradients, photos } = draft
  const { primary, secondary, background, text, accent = primary } = { ...usualColors, ...draft.colors }
  const name = draft.name.trim() || 'Your Organization'
  const [logo, mark, photo] = [logos.primary, logos.mark, photos[0]].map((media) => thumbs[media?.assetHash ?? ''])
  const face = (font: DraftFont | undefined, weight: number, fontSize: number) => ({
    fontFamily: cssFamily(font?.family),
    fontWeight: font?.weight ?? weight,
    fontSize,
    lineHeight: 1.2,
  })
  return (
    <>
      <Box
        sx={{
          ...card,
          flexDirection: 'column',
          alignItems: 'center',
          justifyContent: 'center',
          gap: 0.75,
          p: 1,
          textAlign: 'center',
          background: gradients.primary ? gradientCss(gradientValueToFillGradient(gradients.primary)) : background,
        }}
      >
        {logo && <Box component="img" src={logo} alt="" sx={{ height: 32, maxWidth: '50%', objectFit: 'contain' }} />}
        <Box sx={{ ...face(fonts.heading, 700, 17), color: text }}>{`Welcome to ${name}`}</Box>
        <Box sx={{ width: 32, height: 3, bgcolor: accent }} />
        <Box sx={{ ...face(fonts.subheading ?? fonts.heading, 400, 12), color: secondary }}>A place to belong</Box>
      </Box>
      <Box sx={{ ...card, position: 'relative', bgcolor: background }}>
        {photo ? (
          <Box component="img" src={photo} alt="" sx={{ width: '100%', objectFit: 'cover' }} />
        ) : (
          <Box sx={{ m: 'auto', pb: 4, fontSize: 11, color: secondary }}>brand photo appears here</Box>
        )}
        <Box
          sx={{
            position: 'absolute',
            left: '6%',
            bottom: '10%',
            maxWidth: '86%',
            display: 'flex',
            alignItems: 'center',
            gap: 1,
            px: 1,
            py: 0.5,
            color: text,
            bgcolor: primary,
            borderLeft: `4px solid ${accent}`,
          }}
        >
          {mark && <Box component="img" src={mark} alt="" sx={{ height: 22 }} />}
          <div>
            <Box sx={face(fonts.heading, 700, 12)}>{name}</Box>
            <Box sx={face(fonts.body, 400, 10)}>Growing together</Box>
          </div>
        </Box>
      </Box>
      <Hint>Sample cards drawn from your kit — they update as you pick.</Hint>
    </>
  )
}

export function BrandKitLivePreview({ draft, thumbs, templates = [] }: Props & { templates?: readonly StoreSlide[] }) {
  useEffect(() => {
    for (const { family, weight } of Object.values(draft.fonts))
      for (const one of [weight ?? 700, 400]) void ensureFontReady(family, one, 'normal')
  }, [draft.fonts])
  return (
    <Section title="Live preview">
      {templates.length ? (
        <>
          <SlidePreviewStrip slides={templates} />
          <Hint>{`Your own templates — ${templates.length} saved for this brand.`}</Hint>
        </>
      ) : (
        <SampleCards {...{ draft, thumbs }} />
      )}
    </Section>
  )
}
