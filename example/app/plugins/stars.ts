import type { PluginDefinition } from '@/lang/contracts/plugin_definition';
import { type Elements, type Stored, workflow } from '../stored_forms.ts';

/** As a marketplace names what it offers. */
export const stars_id = '1700000000050x000000000000000001';

/**
 * An element that draws itself: on phones with React Native, on web pages with the document.
 *
 * The code is text, which the runtime compiles when the first stars are drawn. What fails in it empties
 * the place of its element alone. But a loop that never ends, or a crash in native code, takes the app
 * with it: nothing can hold those.
 */
export const stars: PluginDefinition = {
  human: 'Stars',
  dependencies: { plugin_api_version: '4' },
  plugin_elements: {
    rating: {
      display: 'Rating',
      platform_type: 'mobile',
      category: 'input forms',
      add_is_visible: true,
      can_fit_width: true,
      can_fit_height: true,
      support_autobinding: true,
      autobinding_value: 'number',
      fields: {
        colour: { name: 'colour', caption: 'Colour', editor: 'Color', in_style: true },
      },
      states: {
        stars: {
          name: 'stars',
          caption: 'stars',
          value: 'number',
          initialization_code: {
            fn: `function(properties, context) {
              return properties.autobinding;
            }`,
          },
        },
      },
      events: { rated: { name: 'rated', caption: 'is given stars' } },
      actions: {
        clear: {
          caption: 'Clear',
          code: {
            fn: `function(instance, properties, context) {
              instance.publishState('stars', null);
              instance.publishAutobinding(null);
            }`,
          },
        },
      },
      code: {
        rn_component: {
          fn: `function(props) {
            const { instance, context, colour, autobinding } = props;
            const { useState } = context.libraries.react;
            const { Pressable, Text, View } = ReactNative;
            const [pressed, setPressed] = useState(0);
            const shown = pressed || autobinding || 0;

            const rate = (stars) => {
              instance.publishState('stars', stars);
              instance.publishAutobinding(stars);
              instance.triggerEvent('rated');
            };
            const star = (place) => context.libraries.react.createElement(
              Pressable,
              {
                key: place,
                role: 'radio',
                'aria-checked': place === autobinding,
                'aria-label': place === 1 ? '1 star' : place + ' stars',
                hitSlop: 4,
                onPressIn: () => setPressed(place),
                onPressOut: () => setPressed(0),
                onPress: () => rate(place),
              },
              context.libraries.react.createElement(
                Text,
                { style: { fontSize: 32, lineHeight: 40, width: 40, textAlign: 'center', color: colour } },
                place <= shown ? '★' : '☆',
              ),
            );
            return context.libraries.react.createElement(
              View,
              { role: 'radiogroup', 'aria-label': 'Your rating', style: { flexDirection: 'row', marginLeft: -6 } },
              [1, 2, 3, 4, 5].map(star),
            );
          }`,
        },
      },
    },

    shown: {
      display: 'Shown rating',
      category: 'visual elements',
      add_is_visible: true,
      can_fit_width: true,
      can_fit_height: true,
      fields: {
        stars: { name: 'stars', caption: 'Stars', editor: 'DynamicValue', value: 'number' },
      },
      headers: { snippet: `<style>.shown-stars { letter-spacing: 2px; color: #B7791F }</style>` },
      code: {
        initialize: {
          fn: `function(instance, context) {
            instance.data.node = document.createElement('span');
            instance.data.node.className = 'shown-stars';
            instance.data.node.setAttribute('role', 'img');
            instance.canvas.append(instance.data.node);
          }`,
        },
        update: {
          fn: `function(instance, properties, context) {
            const { stars } = properties;
            const { node } = instance.data;
            node.hidden = !stars;
            node.textContent = '★'.repeat(stars) + '☆'.repeat(5 - stars);
            node.setAttribute('aria-label', stars + ' of 5 stars');
          }`,
        },
      },
    },
  },
};

/** Stars that a reader can give, and that save themselves. */
export const rating = (properties: Stored): Elements[string] => ({
  type: `${stars_id}-rating`,
  properties: { fit_width: true, fit_height: true, ...properties },
});

/** What happens when the reader has given stars. */
export const on_rated = workflow(`${stars_id}-rated`, 'rated');

/** The stars of a book on a web page. */
export const shown_rating = (stars: unknown): Elements[string] => ({
  type: `${stars_id}-shown`,
  properties: { stars, fit_width: true, fit_height: true },
});
