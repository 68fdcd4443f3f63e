import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import FormControlLabel from '@mui/material/FormControlLabel'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { bumpVersion, withPublishedVersion, type VersionBump } from '../services/brands/brandKit.ts'
import type { BrandMeta } from '../services/brands/brandRecords.ts'
import { Section } from '../ui/dialogs/Section.tsx'
import { SegmentedControl, segmentsOf } from '../ui/fields/SegmentedControl.tsx'
import { openBrandKit } from '../ui/requests/panelRequests.ts'
import { useManifestWrite, useOpenManifest } from './openManifest.ts'

interface MetadataProps {
  isBrand: boolean
  brandMeta: BrandMeta | undefined
  onChange: (fields: { isBrand: boolean; brandMeta?: BrandMeta }) => void
}
const metadataFields = [
  ['name', 'Brand name'],
  ['owner', 'Owner'],
  ['version', 'Version (semver)'],
] as const

export function BrandMetadataForm({ isBrand, brandMeta, onChange }: MetadataProps) {
  const [typed, setTyped] = useState({})
  const meta = { name: '', owner: '', version: '1.0.0', changelog: [], ...brandMeta, ...typed }
  const save = () => {
    onChange({ isBrand: true, brandMeta: { ...meta, updatedAt: Date.now() } })
    setTyped({})
  }
  // Switched off, a brand keeps its kit. A project that never had one becomes a brand by making it.
  const toggle = (isOn: boolean) => (isOn && !brandMeta ? openBrandKit() : onChange({ isBrand: isOn }))
  return (
    <>
      <FormControlLabel
        label="Mark as brand"
        sx={{ ml: 0, gap: 1 }}
        control={<Switch size="small" checked={isBrand} onChange={(_event, isOn) => toggle(isOn)} />}
      />
      {isBrand && (
        <>
          <Box sx={{ display: 'grid', gridTemplateColumns: '2fr 2fr 1.3fr', gap: 1.5 }}>
            {metadataFields.map(([name, label]) => (
              <TextField
                key={name}
                label={label}
                value={meta[name]}
                onChange={({ target }) => setTyped({ ...typed, [name]: target.value })}
              />
            ))}
          </Box>
          <Button
            variant="outlined"
            sx={{ justifySelf: 'start' }}
            disabled={metadataFields.some(([name]) => !meta[name].trim())}
            onClick={save}
          >
            Save brand metadata
          </Button>
        </>
      )}
    </>
  )
}

interface PublishProps {
  currentVersion: string
  changelog: BrandMeta['changelog']
  onPublish: (release: { version: string; notes: string }) => void
}
const bumps = segmentsOf({ patch: 'Patch', minor: 'Minor', major: 'Major', custom: 'Custom' })

export function PublishBrandVersionForm({ currentVersion, changelog, onPublish }: PublishProps) {
  const [bump, setBump] = useState<VersionBump | 'custom'>('patch')
  const [typed, setTyped] = useState<string | null>(null)
  const [notes, setNotes] = useState('')
  const version = bump === 'custom' ? (typed ?? currentVersion) : bumpVersion(currentVersion, bump)
  const publish = () => {
    onPublish({ version: version.trim(), notes })
    setNotes('')
    setTyped(null)
  }
  return (
    <Section title="Publish new version">
      <Typography variant="caption" color="textSecondary">{`Current: v${currentVersion}`}</Typography>
      <Box sx={{ display: 'grid', gridTemplateColumns: '2fr 1fr', gap: 1.5, alignItems: 'center' }}>
        <SegmentedControl
          label="Bump"
          size="medium"
          value={bump}
          options={bumps}
          onChange={(next) => (setBump(next), setTyped(null))}
        />
        <TextField
          label="Next version"
          value={version}
          disabled={bump !== 'custom'}
          onChange={({ target }) => setTyped(target.value)}
        />
      </Box>
      <TextField
        multiline
        minRows={2}
        label="Release notes"
        value={notes}
        onChange={({ target }) => setNotes(target.value)}
      />
      <Button
        variant="outlined"
        sx={{ justifySelf: 'start' }}
        disabled={!version.trim() || version.trim() === currentVersion}
        onClick={publish}
      >
        Publish new version
      </Button>
      {changelog.length > 0 && (
        <Section title="Changelog">
          {changelog.toReversed().map((entry) => (
            <Typography key={`${entry.version} ${entry.date}`} variant="body2">
              <b>{`v${entry.version}`}</b> {entry.notes}
            </Typography>
          ))}
        </Section>
      )}
    </Section>
  )
}

export function BrandSettingsSection() {
  const manifest = useOpenManifest()
  const [write, failure] = useManifestWrite()
  if (!manifest) return <Alert severity="info">Open a project to manage brand settings.</Alert>
  const { isBrand = false, brandMeta } = manifest
  return (
    <Box component="section" sx={{ display: 'grid', gap: 1.5, mt: 3 }}>
      <Typography variant="subtitle1" component="h3">
        Brand
      </Typography>
      <Typography color="textSecondary">
        Mark this project as a brand so other projects can subscribe to its swatches and assets. Publish a new version
        when your brand assets change.
      </Typography>
      <Button variant="outlined" sx={{ justifySelf: 'start' }} onClick={openBrandKit}>
        {brandMeta?.kit ? 'Edit brand kit' : 'Set up your brand kit'}
      </Button>
      {failure && <Alert severity="error">{`Failed to save brand settings: ${failure}`}</Alert>}
      <BrandMetadataForm {...{ isBrand, brandMeta }} onChange={write} />
      {isBrand && (
        <>
          <Divider />
          <PublishBrandVersionForm
            currentVersion={brandMeta?.version ?? '0.0.0'}
            changelog={brandMeta?.changelog ?? []}
            onPublish={(release) => write({ isBrand: true, brandMeta: withPublishedVersion(brandMeta, release) })}
          />
        </>
      )}
    </Box>
  )
}
