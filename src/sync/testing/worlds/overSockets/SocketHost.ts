import { createService } from "../../../../../service/createService";
import type { Host } from "../Setting";

type Running = Awaited<ReturnType<typeof createService>>;

/** The whole service on a port of its own, with its data in a folder. */
export class SocketHost implements Host {
  isDown = false;
  private closing: Promise<void> | null = null;

  private constructor(
    private readonly dataDir: string,
    private running: Running,
  ) {}

  static async start(dataDir: string) {
    return new SocketHost(dataDir, await startService(dataDir, 0));
  }

  get url() {
    return this.running.url;
  }

  get service() {
    return this.running.service;
  }

  get store() {
    return this.running.service.store;
  }

  get controls() {
    return this.running.controls!; // the service runs for tests
  }

  stop() {
    this.isDown = true;
    this.closing ??= this.running.close();
  }

  async start() {
    await this.closing;
    if (!this.closing) return;
    this.running = await startService(this.dataDir, Number(new URL(this.url).port));
    this.closing = null;
    this.isDown = false;
  }

  async close() {
    await this.running.close();
  }
}

function startService(dataDir: string, port: number) {
  return createService({ port, dataDir, test: true, allowsPlaying: true });
}
