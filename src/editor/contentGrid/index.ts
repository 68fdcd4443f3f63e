export { ContentGridHost } from './ContentGridHost.tsx'
