import { Button } from '../../controls/button.tsx'

export const RailBack = ({ label, onClick }: { label: string; onClick: () => void }) => (
  <Button kind="ghost" size="small" aria-label={label} data-icon-only onClick={onClick}>
    ←
  </Button>
)
