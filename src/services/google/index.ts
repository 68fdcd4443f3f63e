export {
  connectGoogleDrive,
  disconnectGoogleDrive,
  forgetAllGoogleDriveLinks,
  handleGoogleCallback,
} from './connectGoogleDrive.ts'
export { googleDriveProvider } from './googleDriveProvider.ts'
export {
  checkGoogleDriveConnection,
  clearGoogleDriveToken,
  getAccessToken,
  getGoogleDriveAccount,
  GoogleDriveError,
  isGoogleDriveConnected,
} from './googleToken.ts'
