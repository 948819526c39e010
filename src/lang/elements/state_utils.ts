import './State';
