/*
 * Runs read_ahead on a view of an invented app with fake timers, and checks what is worked out, in
 * which order, and what is left alone. The elements stand for the cases: one in the first view,
 * some nested in the next, a faulty one, and one whose component can't be loaded. Two records tell
 * of the work: the types whose components were loaded, and the values that the looks of a Text
 * gave.
 */
import { expect, test, vi } from 'vitest';
import { open_world, source } from '../../../test/world';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis, isNativeRuntime: true }));

import type { ElementInstance } from '@/core/element_instance';
import type { Root } from '@/lang/elements/Root';
import { evaluate_property } from '@/lang/evaluation/element_eval';
import * as logger from '@/logger';
import { begin_idle_work } from '../idle';
import { type NativeComponent, offerNativeComponent } from '../nativeComponentRegistry';
import { read_ahead } from './read_ahead';

test('what may be seen next is worked out while nobody waits, without its data, whatever is wrong', () => {
  vi.useFakeTimers();
  const loaded = vi.fn();
  for (const type of ['Page', 'Group', 'Broken', 'Text']) {
    offerNativeComponent(type, () => {
      loaded(type);
      if (type === 'Broken') throw new Error('It can not be read');
      const component: NativeComponent = () => null;
      if (type === 'Text') component.looks = [look_of('text'), look_of('tip')];
      return component;
    });
  }
  const looks: unknown[] = [];
  const look_of = (name: string) => (instance: ElementInstance) => {
    // The value is noted only when the evaluation has returned. The tip depends on data and leaves
    // nothing in the list.
    const value = evaluate_property(instance, name);
    looks.push(value);
    return { value };
  };
  const ask_server = vi.fn();
  const text = { text: 'Hello', tip: { type: 'Data' } };
  const view = (id: string, more: object) => ({ id, name: id, type: 'Page', ...more });
  // One event whose actions, go0, go1 and so on, lead to the views in the order given.
  const leads_to = (...views: string[]) => ({
    go: {
      id: 'go',
      type: 'ButtonClicked',
      properties: {},
      actions: Object.fromEntries(
        views.map((element_id, at) => [
          at,
          { id: `go${at}`, type: 'MobileNavigate', properties: { element_id } },
        ]),
      ),
    },
  });
  const faulty = { id: 'faulty', type: 'CustomElement' };
  const elements = {
    faulty,
    outer: {
      id: 'outer',
      type: 'Group',
      elements: {
        broken: { id: 'broken', type: 'Broken' },
        last: { id: 'last', type: 'Text', properties: text },
      },
    },
  };
  // Its text differs from that in the next view, so the order of the looks shows which view was
  // read first.
  const hidden = { id: 'hidden', type: 'Text', properties: { ...text, text: 'Well done' } };
  const fields = { field_names: {}, can_have_children: true };
  const app = open_world({
    app: {
      mobile_views: {
        first: view('first', {
          elements: { faulty, hidden },
          workflows: leads_to('deleted', 'next'),
        }),
        next: view('next', { elements }),
      },
    },
    definitions: { 'Element:Page': fields, 'Element:Group': fields, 'Element:Text': fields },
    sources: { Data: source('text', ask_server) },
    lib: {
      current_timezone: () => 'Europe/Rome',
      load_custom() {
        throw new Error('No phone shows it');
      },
    },
  });
  const log = vi.spyOn(logger, 'log');
  begin_idle_work();
  read_ahead(app.page('first') as Root);
  // The pause of 300 milliseconds isn't over: with fake timers it passes only in the next step.
  expect(loaded).not.toHaveBeenCalled();
  vi.runAllTimers();
  // A view comes before its elements, and the first view before the next. Broken fails, yet the
  // Text after it is still read. The deleted view and the faulty elements add nothing.
  expect(loaded.mock.calls.flat()).toEqual(['Page', 'Text', 'Page', 'Group', 'Broken', 'Text']);
  expect(looks).toEqual(['Well done', 'Hello']);
  for (const unwanted of [ask_server, log]) expect(unwanted).not.toHaveBeenCalled();
});
