import { setTimeout as pause } from 'node:timers/promises';
import { expect } from '@playwright/test';
import type { AuthorValue } from '../src/lang/contracts/values.ts';
import type { Phone } from './phone.ts';
import { Device } from './phone_device.ts';

/** Timers run out so much faster. */
const SPEED = 10;

/** Who plays on a phone: he taps buttons, loses his connection, closes the app, and opens it again. */
export class PhoneUser {
  readonly device = new Device(SPEED);
  private readonly open: () => Phone;
  phone?: Phone;

  constructor(open: (device: Device) => Phone) {
    this.open = () => open(this.device);
  }
  async start(): Promise<void> {
    this.phone = this.open();
    await expect.poll(() => !!this.button('sell')).toBe(true);
  }
  stop(): void {
    this.phone?.switch_off();
    this.phone = undefined;
  }
  /** Closes the app, or opens it again. What he has just tapped is kept a moment later. */
  async switch_app(): Promise<void> {
    await pause(200);
    if (this.phone) this.stop();
    else await this.start();
  }
  /** Has the app open, and a connection. */
  async come_back(): Promise<void> {
    this.device.change_network('up');
    if (!this.phone) await this.start();
  }
  get lib(): AuthorValue {
    return this.phone?.lib();
  }
  private button(id: string): AuthorValue {
    return this.lib?.native_bridge.currentView?.find_instance_by_id_no_retry(id);
  }
  /** Taps the button, behind which a workflow reads these states of the view. */
  tap(id: string, states: Record<string, unknown> = {}): void {
    const { native_bridge, workflow } = this.lib;
    for (const [state, value] of Object.entries(states)) {
      native_bridge.currentView.state(`custom.${state}_`, value);
    }
    const element = this.button(id);
    workflow.run_workflows({ element }, element.element.get_related_workflows('ButtonClicked'));
  }
}
