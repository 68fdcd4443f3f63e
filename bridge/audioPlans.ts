/** From one channel to another, counted from 0. */
export type ChannelPair = [from: number, to: number]

/** One place that a window sends sound to. */
export interface AudioSinkPlan {
  id: string
  sourceIds: string[]
  /** From 0 to 1; 0 for a muted output. */
  gain: number
  /** Null is the system's default. */
  deviceId: string | null
  /** Played out of the device; else captured for the wire of the output `id`. */
  roomAudible: boolean
  /** An empty list: that source is not carried. */
  channelMaps?: Record<string, ChannelPair[]>
  /** Where the window has a program mix, the sink is fed from that. */
  outputFromMix?: ChannelPair[]
  /** Added by the host: the window that paints the output. */
  windowKey?: string | null
}
export interface MixFields {
  mixChannelCount: number
  sourceToMix: Record<string, ChannelPair[]>
  /** Where it is missing, the window keeps those that it has. */
  mixChannelMutes?: boolean[]
}
export interface WindowAudioPlan extends Partial<MixFields> {
  sinks: AudioSinkPlan[]
}
export interface GuestAudioGate {
  /** The operator listens in. */
  preview: boolean
  admitted: boolean
}
export interface AudioDevices {
  monitorDeviceId: string | null
  previewDeviceId: string | null
}
/** The routing of all outputs. The gates travel with the plans, so that a guest's window never mixes two postings. */
export interface AudioPlanPayload extends MixFields {
  plans: Record<string, AudioSinkPlan>
  guests: Record<string, GuestAudioGate>
  devices: AudioDevices
}

/** One 10 ms block of planar 32-bit float samples for one output. */
export interface AudioWireBlock {
  destinationId: string
  producerId: string
  sampleRate: number
  noChannels: number
  noSamples: number
  seq: number
  data: Uint8Array
}
export interface AudioWireStats {
  audioBlocksSent: number
  audioBlocksDropped: number
  /** Since the last report. */
  audioPeakDbfs: number
  audioProducers: number
  /** Why a window can't capture this output's sound. */
  audioUnavailable?: string
}
