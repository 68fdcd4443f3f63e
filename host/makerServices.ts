import { makerAddresses, pickMakerSettings, type MakerSettings } from '../bridge/makerServices.ts'

type Variables = Record<string, string | undefined>

export function readMakerSettings(
  variables: Variables = process.env,
  isDev = variables.HESK_DEV === '1',
): MakerSettings {
  const developed = variables.VITE_DEV_SERVER_URL || 'http://localhost:3000'
  return { ...(isDev && { HESK_BACKEND_ADDRESS: developed }), ...pickMakerSettings((name) => variables[name]) }
}

/** Where the maker's own services are. An installation or a test names others in its environment. */
export const findMakerServices = (variables?: Variables, isDev?: boolean) =>
  makerAddresses(readMakerSettings(variables, isDev))
