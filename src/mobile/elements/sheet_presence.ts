import { watch_back_button } from '@/platform/back_button';

/** The part of the library's sheet that opens and closes it. */
export interface Presentable {
  present(): void;
  dismiss(): void;
}

/**
 * Opens and closes a sheet, so that the last wish counts. The library's sheet takes no wish while it
 * is on its way: one that is dismissed before it has stood open never opens again.
 */
export class SheetPresence {
  private is_wanted = false;
  private state: 'closed' | 'opening' | 'open' | 'closing' = 'closed';
  private forget_back_button: (() => void) | undefined = undefined;
  private readonly sheet: () => Presentable | null;

  constructor(sheet: () => Presentable | null) {
    this.sheet = sheet;
  }

  show(): void {
    this.is_wanted = true;
    if (this.state === 'closed') this.open();
    else if (this.state === 'open') this.sheet()?.present();
  }

  hide(): void {
    this.is_wanted = false;
    if (this.state === 'open') this.close();
  }

  private open(): void {
    this.state = 'opening';
    // The sheet that opened last is the first to be asked.
    this.forget_back_button = watch_back_button(() => {
      const closes = this.is_wanted;
      this.hide();
      return closes;
    });
    this.sheet()?.present();
  }

  private close(): void {
    this.state = 'closing';
    this.sheet()?.dismiss();
  }

  /** To be called whenever the sheet has come to rest. */
  has_settled(): void {
    if (this.state !== 'opening') return;
    this.state = 'open';
    if (!this.is_wanted) this.close();
  }

  /** To be called when the sheet is gone. Tells whether it stays so. */
  has_closed(): boolean {
    const opens_again = this.is_wanted && this.state === 'closing';
    this.leave();
    if (opens_again) this.show();
    return !opens_again;
  }

  /** Its component goes. Tells whether the sheet was wanted to the last. */
  leave(): boolean {
    const was_wanted = this.is_wanted;
    this.forget_back_button?.();
    this.forget_back_button = undefined;
    this.state = 'closed';
    this.is_wanted = false;
    return was_wanted;
  }
}
