import type { AssetService } from '../projectFolder/assets/AssetService.ts'

type Reference = { assetHash: string }

/**
 * What clips want from the client of the audience service, which joins with `Object.assign`. Until then nothing is sent
 * and nothing counts as delivered. A `context` is that client's own.
 */
export const deliveryPorts = {
  /** For a clip that has just come into a project or onto a slide. */
  ensurePhoneRendition: (
    _assets: AssetService,
    _assetHash: string,
    _purpose: 'background',
  ): Promise<unknown> | void => {},
  ensureRuntimeVideoUpload: (_reference: Reference, _context: unknown, _receiver: 'tv'): void => {},
  runtimeVideoUploadState: (
    _reference: Reference,
    _receiver: 'tv',
    _context: unknown,
  ): { state: string; url?: string } | undefined => undefined,
  settleRuntimeVideoUploads: (): Promise<void> => Promise.resolve(),
}
