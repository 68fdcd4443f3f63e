export { tlAdoptMirroredTransport, tlRunTransportCommand } from './livePlayback.ts'
