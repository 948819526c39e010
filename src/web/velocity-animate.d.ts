/** Both come without types. They join jQuery, where `velocity` finds them. */
declare module 'velocity-animate';
declare module 'velocity-animate/velocity.ui';
