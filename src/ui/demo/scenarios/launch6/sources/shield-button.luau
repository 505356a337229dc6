local button = Instance.new("TextButton")
button.Name = "ShieldButton"
button.AnchorPoint = Vector2.new(1, 1)
button.Position = UDim2.new(1, -24, 1, -24)
button.Size = UDim2.fromOffset(96, 96)
button.BackgroundColor3 = Color3.fromRGB(40, 60, 90)
button.Text = "SHIELD"
button.Font = Enum.Font.GothamBold
button.TextSize = 16
button.TextColor3 = Color3.new(1, 1, 1)
button.Parent = game:GetService("StarterGui").BossHud
Instance.new("UICorner", button).CornerRadius = UDim.new(0.5, 0)

print("Shield button added")
