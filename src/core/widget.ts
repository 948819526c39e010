import { EventEmitter } from 'eventemitter3';

/** A piece of a web page that tells of itself by events. */
export class Widget extends EventEmitter {
  canvas?: HTMLElement;

  get_canvas(): HTMLElement | undefined {
    return this.canvas;
  }
}
