declare module '@echogarden/espeak-ng-emscripten' {
  export interface Synthesizer {
    set_voice(name: string): void
    set_pitch(pitch: number): void
    set_rate(rate: number): void
    /** Calls back with every piece of the speech before it returns. */
    synthesize(text: string, take: (samples: Int16Array | undefined) => void): void
  }
  export default function load(): Promise<{ eSpeakNGWorker: new () => Synthesizer }>
}
