import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { withWebsiteFindings } from '../../services/brands/websiteImport.ts'
import { getAvailableWeights } from '../../services/fonts/webFonts.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { useBusy, type StepProps } from './step.ts'

const unreadable = "Couldn't read that site — fill in manually."

/** Answers what to tell. */
async function importWebsite(address: string, { importMedia, onChange }: StepProps): Promise<string> {
  const service = globalThis.desktopAPI?.brand
  if (!service) return "Website import isn't available in this build — fill in manually."
  const site = await service.extractFromWebsite(address)
  if (!site.ok) return unreadable
  const { logo } = site
  const media = logo
    ? await importMedia(new File([logo.data as Uint8Array<ArrayBuffer>], logo.filename, { type: logo.mimeType }))
    : undefined
  let isChanged = false
  onChange((latest) => {
    const merged = withWebsiteFindings(latest, site, media, getAvailableWeights)
    isChanged = merged !== latest
    return merged
  })
  return isChanged
    ? 'Imported what we could find from your site — review each step and adjust anything that looks off.'
    : "Couldn't find much on that site — fill in manually."
}

export function BrandBasicsStep(props: StepProps) {
  const { draft, onChange } = props
  const [address, setAddress] = useState('')
  const [message, setMessage] = useState('')
  const [isBusy, run] = useBusy()
  const field = (name: 'name' | 'owner' | 'description') => ({
    value: draft[name],
    onChange: ({ target }: { target: { value: string } }) => onChange({ ...draft, [name]: target.value }),
    slotProps: { inputLabel: { shrink: true } },
  })
  const start = () => {
    if (isBusy || !address.trim()) return
    setMessage('')
    void run(async () => setMessage(await importWebsite(address.trim(), props).catch(() => unreadable)))
  }
  return (
    <>
      <TextField {...field('name')} autoFocus required label="Brand name" placeholder="Riverside Collective" />
      <TextField {...field('owner')} label="Owner" placeholder="media@yourchurch.org, or your organization" />
      <TextField
        {...field('description')}
        multiline
        minRows={2}
        label="Description"
        placeholder="What this brand is for"
      />
      <Section title="Or start from your website">
        <Box sx={{ display: 'flex', gap: 1 }}>
          <TextField
            fullWidth
            placeholder="yourchurch.org"
            value={address}
            onChange={({ target }) => setAddress(target.value)}
            onKeyDown={({ key }) => key === 'Enter' && start()}
            slotProps={{ htmlInput: { 'aria-label': 'Website address' } }}
          />
          <Button variant="outlined" loading={isBusy} disabled={!address.trim()} onClick={start}>
            Import
          </Button>
        </Box>
        <Hint>
          Pulls a logo, colors, and fonts as a starting point — nothing here is final until you walk through the rest of
          the wizard.
        </Hint>
        {message && <Alert severity="info">{message}</Alert>}
      </Section>
    </>
  )
}
